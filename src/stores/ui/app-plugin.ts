/** An app that a host page brings along: it draws into a window of the classroom. */
export interface AppPlugin {
  appIdentifier: string;
  appName: string;
  width: number;
  height: number | string;
  extAppDidLoad(dom: HTMLElement, context: AppPluginContext, handlers: AppPluginHandlers): void;
  extAppWillUnload(): void;
  /** Without properties when the app's own were removed. */
  extAppRoomPropertiesDidUpdate(properties: Record<string, unknown> | undefined, cause: unknown): void;
}

export interface AppPluginContext {
  properties: Record<string, unknown>;
  /** The whiteboard package's exports that plugins may use. */
  dependencies: Map<string, unknown>;
  localUserInfo: { userUuid?: string; userName?: string; roleType?: number };
  roomInfo: { roomName?: string; roomUuid?: string; roomType?: number };
  language: string;
}

export interface AppPluginHandlers {
  updateRoomProperty(properties: Record<string, unknown>, cause: unknown): Promise<unknown>;
  deleteRoomProperties(keys: string[], cause: unknown): Promise<unknown>;
}
