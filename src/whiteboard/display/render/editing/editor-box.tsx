import { useEffect } from 'react';
import { DeviceType } from '../../../primitives';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import { BelongsTo, type EditorRectangleSpace, type OperationPoint } from '../../../sync/model/index';
import { CNode, type HtmlRendererProps } from '../../engine/index';
import { CursorNames } from '../cursors/cursor-names';
import { colorOf } from '../member-color';

const LOCKED_COLOR = 'rgb(177, 177, 177)';

/** Half of a handle and one pixel: it centres the handles on the edges. */
const HALF_HANDLE = { mouse: 4.5, touch: 17.5 };

interface Handle {
  target: OperationPoint;
  place: string;
  cursor: CursorNames;
}

const CORNERS: readonly Handle[] = [
  { target: 'LT', place: 'left-top', cursor: CursorNames.Nwse },
  { target: 'RT', place: 'right-top', cursor: CursorNames.Nesw },
  { target: 'LB', place: 'left-bottom', cursor: CursorNames.Nesw },
  { target: 'RB', place: 'right-bottom', cursor: CursorNames.Nwse },
];
const EDGES: readonly Handle[] = [
  { target: 'T', place: 'top', cursor: CursorNames.Ns },
  { target: 'R', place: 'right', cursor: CursorNames.Ew },
  { target: 'B', place: 'bottom', cursor: CursorNames.Ns },
  { target: 'L', place: 'left', cursor: CursorNames.Ew },
];

/** The cursor while a handle is dragged; without one, the selector's. */
function cursorOf(target: string | undefined): string {
  if (target === undefined) return CursorNames.Selector;
  return [...CORNERS, ...EDGES].find((handle) => handle.target === target)?.cursor ?? '';
}

interface HandleProps {
  handle: Handle;
  isTouch: boolean;
  color: string;
  style?: { left?: number; top?: number };
}

function HandleElement({ handle: { target, place, cursor }, isTouch, color, style }: HandleProps) {
  const device = isTouch ? 'operation-point-touch' : 'operation-point-desktop';
  const background = isTouch ? undefined : color;
  return (
    <div className={`${device} ${place} ${cursor}`} data-target={target} style={{ ...style, background }}>
      {isTouch && <div style={{ background: color }} />}
    </div>
  );
}

function Handles({
  box,
  color,
  props,
}: {
  box: EditorRectangleSpace;
  color: string;
  props: HtmlRendererProps;
}) {
  const { size, margin, screen } = props;
  const isTouch = screen.deviceType === DeviceType.Touch;
  const half = isTouch ? HALF_HANDLE.touch : HALF_HANDLE.mouse;
  const left = margin.left + (size.width - margin.left - margin.right) / 2 - half;
  const top = margin.top + (size.height - margin.top - margin.bottom) / 2 - half;
  const draw = (handle: Handle, style?: HandleProps['style']) => (
    <HandleElement key={handle.target} {...{ handle, isTouch, color, ...(style && { style }) }} />
  );
  const isOnHorizontalEdge = ({ target }: Handle) => target === 'T' || target === 'B';
  return (
    <>
      {CORNERS.map((handle) => draw(handle))}
      {!box.isUniformScale &&
        EDGES.map((handle) => draw(handle, isOnHorizontalEdge(handle) ? { left } : { top }))}
    </>
  );
}

const LockMark = () => (
  <svg className="lock" viewBox="0 0 22 22" aria-hidden="true">
    <circle cx="11" cy="11" r="10.5" fill="#fff" stroke={LOCKED_COLOR} />
    <path d="M7.5 10h7v5h-7zM9 10V8.2a2 2 0 0 1 4 0V10" fill="none" stroke="#677386" strokeWidth="1.4" />
  </svg>
);

/** The box around what a member has selected; its own member gets handles to resize it. */
export function EditorRectangleSpaceComponent(props: HtmlRendererProps) {
  const box = props.payload as EditorRectangleSpace;
  const { context, cnode } = props;
  const isAccessible = isPilvoWrappedObjectAccessible(box);
  const cursor = cursorOf(box.draggingContext?.target);
  useEffect(() => {
    if (isAccessible) context.updateCursorClass(cursor);
  }, [isAccessible, context, cursor]);
  const color = colorOf(box.context, box.belongsToUserId);
  if (!isAccessible || !color) return null;
  const owner = box.belongsToUserId === context.observerId ? BelongsTo.Me : BelongsTo.Others;
  if (owner === BelongsTo.Others && context.disableOthersSelectingBox) return null;
  const isLocked = owner === BelongsTo.Me && box.isLocked;
  return (
    <CNode context={cnode} className="editor-box" style={{ borderColor: isLocked ? LOCKED_COLOR : color }}>
      {owner === BelongsTo.Me && (isLocked ? <LockMark /> : <Handles {...{ box, color, props }} />)}
    </CNode>
  );
}
