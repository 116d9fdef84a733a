export declare function chromiumPath(): string | undefined;
export declare const FAKE_MEDIA: string[];
