/*
 * Sorts what social matches show or hide into three kinds.
 */
namespace Pelmora.Modes.Social;

public enum SocialVisibilityKind { Hobrin, Body, Interactable }
