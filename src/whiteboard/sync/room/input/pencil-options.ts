import { ApplianceNames } from '../../model/appliances/appliance-names';
import type { ApplianceManager, BezierCurveShape, PencilOptionsRecord } from '../../model/index';
import type { UndoStack } from '../../model/undo/undo-stack';

/** How a member without settings thins out the points of the model's own pencil. */
const OWN_PENCIL: PencilOptionsRecord = {
  disableBezier: true,
  enableDrawPoint: false,
  sparseHump: 3,
  sparseWidth: 4,
};

/** Which pencil this member draws with, and whether a dot counts as a stroke. */
export class PencilOptions {
  constructor(
    private readonly enableDrawPoint: boolean,
    private readonly disableNewPencil: boolean,
    private readonly undoStack: UndoStack,
  ) {}

  becomeWritable(model: ApplianceManager): void {
    if (!this.disableNewPencil || model.deviceType === undefined) return;
    const own = model.getMemberState().pencilOptions;
    if (own?.disableBezier) return;
    const pencilOptions = own ? { ...own, disableBezier: true } : OWN_PENCIL;
    const { committer } = model.setMemberStateWithCommitter({ pencilOptions });
    if (committer) this.undoStack.commit(committer);
  }

  shouldUseNewPencil(applianceName: ApplianceNames): boolean {
    return !this.disableNewPencil && applianceName === ApplianceNames.pencil;
  }

  shouldCancelPaintingPencil(shape: BezierCurveShape): boolean {
    return !this.enableDrawPoint && shape.isLikePoint();
  }
}
