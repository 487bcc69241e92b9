import type { DeskHostSetting } from '../page-protocol.ts';

interface DeskHost {
  /** Covers the page with the desk; `token` tells its frame from any other. */
  open(token: string): void;
  close(): void;
}

/** Room that the interface's header leaves free at its left for the menu button. */
const MENU_SPACE = '56px';

const STYLE = `
  :host { all: initial !important; }
  button {
    position: fixed; top: calc((var(--app-header-height, 64px) - 40px) / 2); left: 8px; z-index: 2147483647;
    display: grid; place-items: center; width: 40px; height: 40px; padding: 0;
    border: 0; border-radius: 8px; background: transparent; color: #abb8cc; cursor: default;
  }
  button:hover { background: rgb(238 242 249 / 7%); color: #eef2f9; }
  dialog {
    width: 100vw; height: 100vh; max-width: none; max-height: none; margin: 0; padding: 0; border: 0;
    background: transparent; overflow: hidden; color-scheme: dark;
  }
  dialog::backdrop { background: transparent; }
  iframe { display: block; width: 100%; height: 100%; border: 0; color-scheme: dark; }
  @media print { button { display: none; } }
`;

/**
 * Puts the shell's layer over the page. Runs in a world of its own: the page's scripts see neither these
 * functions nor the closed tree, and the desk itself is a frame of another origin.
 */
export function installDeskHost({ deskAddress, hasMenu }: DeskHostSetting): void {
  if (window.top !== window) return;
  const host = document.createElement('corvalen-desk');
  const root = host.attachShadow({ mode: 'closed' });
  const style = new CSSStyleSheet();
  style.replaceSync(STYLE);
  root.adoptedStyleSheets = [style];
  const dialog = document.createElement('dialog');
  // Escape belongs to what the desk shows.
  dialog.addEventListener('cancel', (event) => event.preventDefault());
  root.append(dialog);

  let focused: Element | null = null;
  const desk: DeskHost = {
    open(token) {
      focused = document.activeElement;
      document.documentElement.append(host);
      const frame = document.createElement('iframe');
      frame.src = `${deskAddress}#${token}`;
      dialog.replaceChildren(frame);
      dialog.showModal();
      frame.focus();
    },
    close() {
      dialog.close();
      dialog.replaceChildren();
      // The dialog gives the focus back too, but neither to a frame nor to a page where nothing had it.
      window.focus();
      if (focused instanceof HTMLElement) focused.focus();
    },
  };
  Object.assign(window, { corvalenDesk: desk });

  if (hasMenu) {
    const button = document.createElement('button');
    button.tabIndex = -1;
    button.title = 'Menu (Alt)';
    button.setAttribute('aria-label', 'Application menu');
    button.innerHTML =
      '<svg width="18" height="18" viewBox="0 0 18 18" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" aria-hidden="true"><path d="M3 5h12M3 9h12M3 13h12"/></svg>';
    // Keeps the focus where the menu's editing commands are meant to act.
    button.addEventListener('mousedown', (event) => event.preventDefault());
    root.prepend(button);
  }

  const attach = () => {
    if (!document.documentElement) return false;
    if (hasMenu) document.documentElement.style.setProperty('--window-menu-space', MENU_SPACE);
    document.documentElement.append(host);
    return true;
  };
  if (attach()) return;
  const observer = new MutationObserver(() => {
    if (attach()) observer.disconnect();
  });
  observer.observe(document, { childList: true });
}
