namespace Pelmora.Forge;

/// One thing that the build makes. It is made again when a file that it reads has changed, its own code among them:
/// all of `forge/FOLDER/`, FOLDER being the last part of its namespace. Every class of this kind with an empty
/// constructor is found by itself; a series makes the others.
abstract class Product
{
    /// Tells products of a series apart.
    public virtual string Name => GetType().FullName!["Pelmora.Forge.".Length..];

    /// What it reads beside its own code, from the top folder: "assets/village/*.txt", "hamlet/**/*.cs".
    public virtual IEnumerable<string> Inputs => [];

    /// Products and series that must be ready before, because this one reads what they made. It is made again with them.
    public virtual IEnumerable<Type> After => [];

    public abstract void Make(Output output);
}

/// Many products of one kind, each made again on its own: one for every row of a table.
interface ISeries
{
    IEnumerable<Product> Products { get; }
}
