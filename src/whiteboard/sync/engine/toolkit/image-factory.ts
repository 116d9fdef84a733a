import { Image, type ImageOptions } from '../model-image';

/** Makes the image for each connection of an application's rooms. */
export class ImageFactory {
  createWithSnapshot(options: ImageOptions): Image {
    return new Image(options);
  }
}
