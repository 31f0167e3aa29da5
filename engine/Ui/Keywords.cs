namespace Pelmora.Engine.Ui;

public enum Display { Flex, None }
public enum Visibility { Visible, Hidden }
public enum Position { Relative, Absolute }
public enum FlexDirection { Column, Row }
public enum FlexWrap { Nowrap, Wrap }
public enum Justify { FlexStart, Center, FlexEnd, SpaceBetween, SpaceAround }
public enum Align { Auto, Stretch, FlexStart, Center, FlexEnd }
public enum Overflow { Visible, Hidden }
public enum WhiteSpace { Normal, Nowrap }
public enum TextAlign { Left, Center, Right }
public enum TextOverflow { Clip, Ellipsis }

/// How a picture fills its element: stretched, whole, or without gaps.
public enum ImageFit { Fill, Contain, Cover }
