namespace Hobrin;

/// The capabilities that a game offers out of one extension package.
public interface IHobrinExtension
{
    ExtensionPackage Package { get; }

    void Register(IHobrinExtensionRegistrar registry);
}
