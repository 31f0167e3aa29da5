namespace Pelmora.Village;

/// Names, lines, stones and their count: the rules of a council that need no village.
public static class CouncilRules
{
}
