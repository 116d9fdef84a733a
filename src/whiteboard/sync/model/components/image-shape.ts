/*
 * Keeps the place, size and source of a picture, and can bring its height back into proportion
 * after a change of width. The size given at creation serves as the measure for that.
 */
import type { Size } from '../../../primitives';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { Editable } from './editable';

export interface ImageInformation {
  uuid: string;
  centerX: number;
  centerY: number;
  width: number;
  height: number;
  locked: boolean;
  uniformScale?: boolean;
}

export class ImageShape extends Editable {
  declare uuid: string;
  /** None until the picture has been uploaded. */
  declare imageSrc: string | undefined;
  declare uniformScale: boolean;
  declare protected imageSize: Size;

  constructor(context: AbstractApplianceManager, information: ImageInformation) {
    super(context);
    const { uuid, centerX, centerY, width, height, locked, uniformScale = true } = information;
    this.uuid = uuid;
    // The information names the centre: centre 100 and width 40 give an origin of 80.
    this.originX = centerX - width / 2;
    this.originY = centerY - height / 2;
    this.width = width;
    this.height = height;
    // A separate record, because width and height change with a resize.
    this.imageSize = { width, height };
    this.locked = locked ?? false;
    this.uniformScale = uniformScale;
  }

  override get hitTestingBoxMargin(): number {
    return 0;
  }
  override get selectable(): boolean {
    return true;
  }

  setImageSrc(src: string): void {
    this.imageSrc = src;
  }

  adjustToKeepUniformScale(): void {
    // Created 200 by 100 and widened to 300, the picture becomes 150 high.
    if (this.uniformScale) this.keepUniformScale(this.imageSize);
  }
}

declare({ classId: 20, clazz: ImageShape, superClass: Editable });
