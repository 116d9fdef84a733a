type Role =
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'startSpeaking'
  | 'stopSpeaking'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'window';

/** An item with a role gets its text and its action from the system. */
export interface MenuItem {
  label?: string;
  role?: Role;
  type?: 'separator';
  submenu?: MenuItem[];
  click?: () => void;
}

interface MenuOptions {
  appName: string;
  isMac: boolean;
  exportLog: () => void;
  showWebsite: () => void;
}

const LINE: MenuItem = { type: 'separator' };

const menu = (label: string, ...items: (Role | MenuItem)[]): MenuItem => ({
  label,
  submenu: items.map((item) => (typeof item === 'string' ? { role: item } : item)),
});

export function buildMenu({ appName, isMac, exportLog, showWebsite }: MenuOptions): MenuItem[] {
  const speech = menu('Speech', 'startSpeaking', 'stopSpeaking');
  const [editing, windows]: (Role | MenuItem)[][] = isMac
    ? [
        ['pasteAndMatchStyle', 'delete', 'selectAll', LINE, speech],
        [LINE, 'front', LINE, 'window'],
      ]
    : [['delete', LINE, 'selectAll'], ['close']];
  const zooming: Role[] = ['resetZoom', 'zoomIn', 'zoomOut'];
  return [
    ...(isMac ? [menu(appName, LINE, 'services', LINE, 'hide', 'hideOthers', 'unhide', LINE, 'quit')] : []),
    menu('File', isMac ? 'close' : 'quit'),
    menu('Edit', 'undo', 'redo', LINE, 'cut', 'copy', 'paste', ...editing!),
    menu('View', 'reload', 'forceReload', 'toggleDevTools', LINE, ...zooming, LINE, 'togglefullscreen'),
    menu('Window', 'minimize', 'zoom', ...windows!),
    menu('Log', { label: 'export log', click: exportLog }),
    menu('About Orvana', { label: 'more info', click: showWebsite }),
  ];
}
