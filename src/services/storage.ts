/** What both the page's storages and the one in memory offer. */
type Backend = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

class MemoryStorage implements Backend {
  constructor(private readonly _storage = new Map<string, string>()) {}

  getItem(key: string): string | null {
    return this._storage.get(key) ?? null;
  }

  setItem(key: string, value: string): void {
    this._storage.set(key, value);
  }

  removeItem(key: string): void {
    this._storage.delete(key);
  }
}

/** One of the page's storages, or memory where the user or a frame keeps it shut. */
export function storageOf(name: 'localStorage' | 'sessionStorage'): Backend {
  try {
    return window[name];
  } catch {
    return new MemoryStorage();
  }
}

function parsed(text: string | null): unknown {
  if (text === null) return null;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

interface ChannelMessage {
  message_type: string;
  payload: string;
  ms: number;
  src: string;
}

/** Values by key, kept as JSON: for the life of the page, or of its session. */
export class GlobalStorage {
  readonly languageKey = 'demo_language';
  private storage: Backend = new MemoryStorage();

  useSessionStorage(): void {
    this.storage = storageOf('sessionStorage');
  }

  /** Text that isn't JSON comes back as it is. */
  read(key: string): unknown {
    return parsed(this.storage.getItem(key));
  }

  save(key: string, value: unknown): void {
    this.storage.setItem(key, JSON.stringify(value));
  }

  clear(key: string): void {
    this.storage.removeItem(key);
  }

  setLanguage(language: string): void {
    this.save(this.languageKey, language);
  }

  getLanguage(): string {
    return (this.read(this.languageKey) as string | null) || navigator.language;
  }

  /** Chat messages of a kept channel log. */
  getRtmMessage(): { count: number; messages: object[] } {
    const kept = (this.read('channelMessages') ?? []) as ChannelMessage[];
    const messages = kept
      .filter(({ message_type }) => message_type === 'group_message')
      .map(({ payload, ms, src }) => ({
        ...(JSON.parse(payload) as { account: string; content: string }),
        ms,
        src,
      }))
      .filter(({ content }) => content)
      .map(({ account, content, ms, src }) => ({ account, content, ms, src }));
    return { count: messages.length, messages };
  }
}

/** Of the stores: nothing in it outlives the page. */
export const globalStorage = new GlobalStorage();

/** The courseware that the test home page hands to a classroom. */
export class CourseWareStorage {
  private readonly storage: Backend = storageOf('localStorage');

  /** `text` is the list as JSON. */
  saveCourseWareList(text: string): void {
    this.storage.setItem('courseWare', text);
  }

  getCourseWareSaveList(): unknown[] {
    const list = parsed(this.storage.getItem('courseWare'));
    return Array.isArray(list) ? list : [];
  }
}

/** The device chosen last, by its label. */
export function readDeviceLabel(key: string): string | undefined {
  if (key !== 'cameraLabel' && key !== 'microphoneLabel') return '';
  const device = globalStorage.read('mediaDevice') as Record<string, string> | null;
  return device?.[key];
}
