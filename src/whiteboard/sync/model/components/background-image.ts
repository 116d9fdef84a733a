import type { PptRecord } from '../../../contract';
import { declare } from '../schema/declare';
import { ApplianceComponent } from './appliance-component';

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
