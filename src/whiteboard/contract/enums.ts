/** Where a live room stands. `Disconnected` is final. */
export enum RoomPhase {
  Connecting = 'connecting',
  Connected = 'connected',
  Reconnecting = 'reconnecting',
  Disconnecting = 'disconnecting',
  Disconnected = 'disconnected',
}

export enum PlayerPhase {
  WaitingFirstFrame = 'waitingFirstFrame',
  Playing = 'playing',
  Pause = 'pause',
  Stopped = 'stopped',
  Ended = 'ended',
  Buffering = 'buffering',
}

/** Whose camera and scene a member sees. */
export enum ViewMode {
  Broadcaster = 'broadcaster',
  Follower = 'follower',
  Freedom = 'freedom',
}

/** The model finds a tool by this value; a tool's cursor class is "cursor-" followed by it. */
export enum ApplianceNames {
  selector = 'selector',
  clicker = 'clicker',
  laserPointer = 'laserPointer',
  pencil = 'pencil',
  rectangle = 'rectangle',
  ellipse = 'ellipse',
  shape = 'shape',
  eraser = 'eraser',
  text = 'text',
  straight = 'straight',
  arrow = 'arrow',
  hand = 'hand',
}

/** What stands at a path of the scene tree. */
export enum ScenePathType {
  None = 'none',
  Page = 'page',
  Dir = 'dir',
}

export enum DeviceType {
  /** Mouse only. */
  Desktop = 'desktop',
  /** Touch only. */
  Touch = 'touch',
  /** Mouse and touch. */
  Surface = 'surface',
}

export enum ScreenType {
  Desktop = 'desktop',
  Phone = 'phone',
  Pad = 'pad',
  TV = 'tv',
}

export enum RenderEngine {
  Canvas = 'canvas',
  SVG = 'svg',
}

/** Whether a move jumps or glides. */
export enum AnimationMode {
  Immediately = 'immediately',
  Continuous = 'continuous',
}

/** What a write does in a read-only room. */
export enum RoomErrorLevel {
  ThrowError = 'throwError',
  Warn = 'warn',
}

export enum ObserverMode {
  /** Follow the recorded view. */
  Directory = 'directory',
  Freedom = 'freedom',
}

export enum LoggerReportMode {
  BanReport = 'banReport',
  AlwaysReport = 'alwaysReport',
  DependsOnRemote = 'dependsOnRemote',
}

/** What a view follows, and whether its user draws in it. */
export enum ViewVisionMode {
  Writable = 0,
  FollowSceneAndCamera = 1,
  FollowScene = 2,
  Freedom = 3,
}

/** How a camera fits a rectangle: all of it visible, or the whole screen filled. */
export enum RectangleAdapterMode {
  Centering = 'centering',
  Tailor = 'tailor',
}

export enum ShapeType {
  Triangle = 'triangle',
  Rhombus = 'rhombus',
  Pentagram = 'pentagram',
  SpeechBalloon = 'speechBalloon',
}

/** The kinds of input that a screen reports. Raw touches are sorted into drawing and camera moves first. */
export enum RurorozirEventKind {
  MouseDown = 'mouseDown',
  MouseMove = 'mouseMove',
  MouseUp = 'mouseUp',
  MouseLeave = 'mouseLeave',
  MouseWheel = 'mouseWheel',
  TouchStart = 'touchStart',
  TouchMove = 'touchMove',
  TouchEnd = 'touchEnd',
  TouchCancel = 'touchCancel',
  SortedTouchStart = 'sortedTouchStart',
  SortedTouchMove = 'sortedTouchMove',
  SortedTouchEnd = 'sortedTouchEnd',
  SortedTouchCancel = 'sortedTouchCancel',
  KeyDown = 'keyDown',
  KeyUp = 'keyUp',
}

export enum CameraTransformation {
  Begin = 'Begin',
  End = 'End',
}

/** Phases of one connection's copy of the model. */
export enum ImagePhase {
  /** Calls and frames are taken. */
  Working = 'working',
  /** Values stay readable until the next image has taken over. */
  Destroyed = 'destroyed',
}
