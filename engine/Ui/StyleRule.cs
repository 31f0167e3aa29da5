/*
 * Pairs a selector with the settings it brings where it fits.
 */
namespace Pelmora.Engine.Ui;

public readonly record struct StyleSetting(StyleProperty Property, StyleValue Value);

public sealed record StyleRule(Selector Selector, StyleSetting[] Settings);
