/*
 * Tags a SocialVisibilityMember with a kind, which the visibility pass never reads itself.
 */
namespace Pelmora.Match;

public enum SocialVisibilityKind { Hobrin, Body, Interactable }
