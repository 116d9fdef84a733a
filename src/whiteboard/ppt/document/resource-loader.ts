import { withScheme } from './fetch';

const PICTURE = /\.(png|jpe?g|gif|bmp|webp)$/i;

/** Resource id → address. */
export type ResourceGroup = Readonly<Record<string, string>>;
/** By the part that uses them: "slide", "layout", "master", "theme". */
export type Resources = Readonly<Record<string, ResourceGroup>>;

/** Where the pictures, sounds and films of one slide are. */
export class ResourceLoader {
  constructor(
    private readonly resources: Resources,
    private readonly resourceScheme?: string,
  ) {}

  loadURL(resourceType: string, id: string): string | undefined {
    // An id comes from the deck, and "constructor" is no address.
    const url: unknown = this.resources[resourceType]?.[id];
    return typeof url === 'string' ? this.replaceProtocolByresourceScheme(url) : undefined;
  }

  /** Every picture that the slide may show, each once. */
  pictureURLs(): string[] {
    const urls = new Set(Object.values(this.resources).flatMap((group) => Object.values(group)));
    return [...urls]
      .filter((url) => PICTURE.test(url))
      .map((url) => this.replaceProtocolByresourceScheme(url));
  }

  replaceProtocolByresourceScheme(url: string): string {
    return withScheme(url, this.resourceScheme);
  }
}
