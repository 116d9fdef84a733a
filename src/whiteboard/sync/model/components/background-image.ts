import type { Size } from '../../../primitives';
import { declare } from '../schema/declare';
import { ApplianceComponent } from './appliance-component';

/** Background of a scene: an image, or a slide when `src` has the protocol "pptx:". */
export interface PptRecord extends Size {
  src: string;
  previewURL?: string;
}

/** The slide of a scene, centred on its origin, below everything else. */
export class BackgroundImage extends ApplianceComponent {
  declare previewURL: string | undefined;
  declare protected _src: string;

  constructor({ src, width, height, previewURL }: PptRecord) {
    super();
    this._src = src;
    this.width = width;
    this.height = height;
    this.previewURL = previewURL;
  }

  override get hitTestingBoxMargin(): number {
    return 0;
  }
  override get originX(): number {
    return -this.width / 2;
  }
  override get originY(): number {
    return -this.height / 2;
  }
  get src(): string {
    return this._src;
  }
}

declare({ classId: 43, clazz: BackgroundImage, superClass: ApplianceComponent });
