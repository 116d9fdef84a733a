import {
  AnimationMode,
  basePixelWidth,
  ScreenType,
  ViewMode,
  withNeighbours,
  type Rectangle,
  type Room,
  type Size,
} from '../../whiteboard/types';

/** A rectangle of another size with the same middle. */
const resized = ({ originX, originY, width, height }: Rectangle, size: Size): Rectangle => ({
  originX: originX + (width - size.width) / 2,
  originY: originY + (height - size.height) / 2,
  width: size.width,
  height: size.height,
});
const inMiddle = (size: Size): Rectangle => resized({ originX: 0, originY: 0, width: 0, height: 0 }, size);

/** What the local user sees of the pages while he follows nobody. */
export class PageViews {
  /** Of each page what was in sight when he left it. */
  private readonly left = new Map<string, Rectangle>();
  private path: string;
  private size: Size | undefined;
  /** The components that the page had when it or the board's size was new. */
  private known = new Set<string>();
  /** With which the page began, until he looks elsewhere. */
  private beginning: Rectangle | undefined;

  constructor(private readonly room: Room) {
    this.path = room.state.sceneState.scenePath;
  }

  turnTo(path: string): void {
    const { sight } = this.view.screen;
    if (sight) this.left.set(this.path, sight);
    this.path = path;
    this.known = this.identifiers;
    const left = this.left.get(path);
    if (left && !this.page.ppt) this.fit(left);
    else this.show();
  }

  /** All of a slide, or the middle of a page of the board's own. */
  show(): void {
    this.fit(inMiddle(this.page.ppt ?? this.firstSize));
    this.beginning = this.view.screen.sight;
  }

  /** The screen has fitted anew what was in sight. What was written beside that on the old size is to stay too. */
  resize(size: Size): void {
    const { page, size: old } = this;
    const { sight } = this.view.screen;
    const written = page.components.filter(({ identifier }) => !this.known.has(identifier));
    this.known = this.identifiers;
    this.size = size;
    // A teacher's screen begins with what somebody else looks at, and an empty page has nothing to keep in sight.
    const isNew = old ? sight === this.beginning && !page.componentsCount : this.isTeacher;
    if (!sight || isNew) return this.show();
    if (!old || !written.length) return;
    const scale = Math.min(old.width / sight.width, old.height / sight.height);
    const seen = resized(sight, { width: old.width / scale, height: old.height / scale });
    this.fit(withNeighbours(sight, seen, written));
  }

  private get view() {
    return this.room.views!.views[0]!;
  }

  private get page() {
    return this.room.applianceManager.scene;
  }

  private get identifiers(): Set<string> {
    return new Set(this.page.components.map(({ identifier }) => identifier));
  }

  private get isTeacher(): boolean {
    return this.room.state.broadcastState.mode === ViewMode.Broadcaster;
  }

  private get isLed(): boolean {
    const { mode, broadcasterId } = this.room.state.broadcastState;
    return mode === ViewMode.Follower && broadcasterId !== undefined;
  }

  /** The screen at 100 %, or the teacher's where that shows more: a phone begins a page with as much of it. */
  private get firstSize(): Size {
    const { broadcasterId } = this.room.state.broadcastState;
    const { width, height, pixelWidth } = this.room.applianceManager.getViewState(broadcasterId);
    const { screen } = this.view;
    if (this.isTeacher || broadcasterId === undefined || !width) return screen;
    const scale = pixelWidth / basePixelWidth(ScreenType.Desktop);
    return { width: Math.max(screen.width, width * scale), height: Math.max(screen.height, height * scale) };
  }

  /** Within the limits of zoom, which a pinch may have left. */
  private fit(sight: Rectangle): void {
    if (this.isLed) return;
    const { screen, cameraman } = this.view;
    const { minScale, maxScale } = cameraman.cameraBorder;
    // Before it is on the page, a board has no size.
    const within = (length: number, board: number) =>
      board ? Math.min(Math.max(length, board / maxScale), board / minScale) : length;
    const size = { width: within(sight.width, screen.width), height: within(sight.height, screen.height) };
    cameraman.adaptRectangle({ ...resized(sight, size), animationMode: AnimationMode.Immediately });
  }
}
