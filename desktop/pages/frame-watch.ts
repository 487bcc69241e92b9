import type { FrameReport, FrameWatchSetting, OpenRequest } from '../page-protocol.ts';

/** The browser's own commands, which would close the window, or open tabs, its pages, its bars or its tools. */
const BROWSER_KEYS = new RegExp(
  `^(${[
    'Ctrl\\+([DEFGHJKLNOPSTUW]|F4)',
    'Ctrl\\+Shift\\+([ABDGMNOPTW]|Delete)',
    'Alt\\+(Home|ArrowLeft|ArrowRight|D)',
    'Alt\\+Shift\\+[ABIT]',
    '(Shift\\+)?(F3|F6)',
    'F1|F7|Shift\\+Escape',
    'BrowserBack|BrowserForward|BrowserHome|BrowserSearch|BrowserFavorites',
  ].join('|')})$`,
);
/** On a Mac, Option and Control move in a text. Of the command key's own, one hides the application. */
const MAC_KEYS = /^(Alt\+|Ctrl\+H$)/;
/** What the studio does with its own keys, it does wherever in the window the focus is. */
const STUDIO_KEYS = /^Ctrl\+[FSW]$/;
/** Long enough that a window isn't pulled out of the user's hand. */
const RESIZE_PAUSE_MS = 400;
const DEVELOPER_KEYS = /^(F5|F12|Ctrl\+R|Ctrl\+Shift\+(I|J|C|R))$/;
/** For as long as a browser lets a page open a window after the user has done something in it. */
const GESTURE_MS = 5000;

/**
 * Runs in every frame, in a world that its own scripts can't enter: sends links and new windows to the shell, keeps
 * dropped files from replacing the page, and reports the keys of the menu.
 */
export function watchFrame({ binding, openRequest, origin, isPackaged, isMac }: FrameWatchSetting): void {
  const report = (window as unknown as Record<string, (report: string) => void>)[binding];
  if (!report) return;
  const isMainFrame = window.top === window;
  const isInterface = isMainFrame && location.origin === origin;
  const tell = (message: FrameReport) => report(JSON.stringify(message));
  /** Adds a listener that runs after the page's own, whenever those were added. */
  const listenLast = <Type extends keyof WindowEventMap>(type: Type, act: (event: WindowEventMap[Type]) => void) => {
    const listener = act as (event: Event) => void;
    const moveToEnd = () => {
      window.removeEventListener(type, listener);
      window.addEventListener(type, listener);
    };
    window.addEventListener(type, moveToEnd, { capture: true });
  };

  /** When the last address left without a link that the user had pressed. */
  let lastOpened = Number.NEGATIVE_INFINITY;
  for (const type of ['pointerdown', 'keydown'] as const) {
    const allowAgain = (event: Event) => {
      if (event.isTrusted) lastOpened = Number.NEGATIVE_INFINITY;
    };
    window.addEventListener(type, allowAgain, { capture: true, passive: true });
  }
  /** When the user last did something in this frame that no download has followed yet. */
  let lastPress = Number.NEGATIVE_INFINITY;
  for (const type of ['pointerdown', 'keydown', 'click'] as const) {
    const notePress = (event: Event) => {
      if (event.isTrusted) lastPress = performance.now();
    };
    window.addEventListener(type, notePress, { capture: true, passive: true });
  }
  /** The shell asks it, in this world. */
  Object.assign(window, {
    corvalenTakesDownload: () => {
      const isWanted = isInterface || performance.now() - lastPress < GESTURE_MS;
      lastPress = Number.NEGATIVE_INFINITY;
      return isWanted;
    },
  });

  /** Foreign pages get one window for each thing that the user does in them. */
  const openOutside = (address: string, isPressed: boolean) => {
    const isWanted = navigator.userActivation.isActive && performance.now() - lastOpened > GESTURE_MS;
    if (!isInterface && !isPressed && !isWanted) return;
    lastOpened = performance.now();
    tell({ open: address });
  };

  window.addEventListener(openRequest, (event) => {
    const { address, target } = (event as CustomEvent<OpenRequest>).detail;
    if (staysInside(target)) return;
    event.preventDefault();
    if (address) openOutside(new URL(address, document.baseURI).href, false);
  });

  const followLink = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button === 2) return;
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href);
    if (!(link instanceof HTMLAnchorElement) || link.hasAttribute('download')) return;
    const asksForWindow =
      event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey || !staysInside(link.target || '_self');
    const leaves = isMainFrame && link.origin !== location.origin && link.protocol !== 'javascript:';
    if (!asksForWindow && !leaves && link.protocol !== 'mailto:') return;
    event.preventDefault();
    openOutside(link.href, event.isTrusted);
  };
  listenLast('click', followLink);
  listenLast('auxclick', followLink);

  for (const type of ['dragover', 'drop'] as const) {
    listenLast(type, (event) => {
      const takesFiles = event.target instanceof HTMLInputElement && event.target.type === 'file';
      if (event.defaultPrevented || takesFiles || !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    });
  }

  listenLast('contextmenu', (event) => {
    const target = event.composedPath()[0];
    const isField =
      target instanceof HTMLInputElement ||
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLElement && target.isContentEditable);
    if (isPackaged && !isField) event.preventDefault();
  });

  let isAltAlone = false;
  listenLast('keydown', (event) => {
    isAltAlone = false;
    if (event.defaultPrevented || !event.isTrusted) return;
    isAltAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.shiftKey;
    const keys = keysOf(event);
    if (isMac && MAC_KEYS.test(keys)) return;
    if (BROWSER_KEYS.test(keys) || (isPackaged && DEVELOPER_KEYS.test(keys))) event.preventDefault();
    const mnemonic = isMac ? null : /^Alt\+([A-Z])$/.exec(keys);
    if (keys === 'F10' || mnemonic) {
      event.preventDefault();
      tell({ menu: mnemonic?.[1] ?? '' });
    } else if (!event.repeat && /^(Ctrl|Alt|F\d)/.test(keys)) {
      tell({ keys, isForPage: !isMainFrame && STUDIO_KEYS.test(keys) });
    }
  });
  listenLast('keyup', (event) => {
    if (event.key === 'Alt' && isAltAlone && !isMac && !event.defaultPrevented && event.isTrusted) {
      event.preventDefault();
      tell({ menu: '' });
    }
    isAltAlone = false;
  });
  for (const type of ['mousedown', 'wheel', 'blur'] as const) {
    window.addEventListener(
      type,
      () => {
        isAltAlone = false;
      },
      { capture: true, passive: true },
    );
  }

  if (isMainFrame) {
    // The button stands in a closed tree, so its host is all that can be seen of it from here.
    window.addEventListener('click', (event) => {
      if (event.isTrusted && (event.target as Element).localName === 'corvalen-desk') tell('menu button');
    });
    let resized: ReturnType<typeof setTimeout> | undefined;
    window.addEventListener('resize', () => {
      clearTimeout(resized);
      resized = setTimeout(() => tell('resized'), RESIZE_PAUSE_MS);
    });
  }

  /** Whether a target names this frame, one around it, or another that it holds. Only the page may replace itself. */
  function staysInside(target: string): boolean {
    const replacesPage = /^_top$/i.test(target) || (/^_parent$/i.test(target) && window.parent === window.top);
    if (replacesPage && !isMainFrame) return false;
    if (/^_(self|top|parent)$/i.test(target)) return true;
    return target !== '' && !target.startsWith('_') && document.getElementsByName(target).length > 0;
  }

  function keysOf(event: KeyboardEvent): string {
    const key = event.key.length === 1 ? event.key.toUpperCase() : event.key;
    const isCommand = event.metaKey || (event.ctrlKey && !isMac);
    const isControl = event.ctrlKey && isMac;
    return [isControl && 'Control', isCommand && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift', key]
      .filter(Boolean)
      .join('+');
  }
}
