import { storyRoot } from './dom.ts';

/** How long the story may change before its outline is made again. */
const SETTLED_MS = 150;

interface Listeners {
  /** Elements may stand elsewhere. At most once for each frame. */
  moved(): void;
  /** Elements came, went, or got other classes or styles. */
  changed(): void;
  /** Stylesheets or the theme are others now, or other parts of them apply. */
  restyled(): void;
}

/** Hears of everything that changes what was measured or read from the page, whoever changed it. */
export function watchPage({ moved, changed, restyled }: Listeners): { move: () => void } {
  const move = onceIn(moved, requestAnimationFrame);
  const change = onceIn(changed, (run) => setTimeout(run, SETTLED_MS));
  window.addEventListener('resize', move);
  // What is drawn on the page scrolls with it; only then there is more to see.
  const moveWithin = ({ target }: Event) => {
    if (target !== document) move();
  };
  window.addEventListener('scroll', moveWithin, { capture: true, passive: true });
  document.addEventListener('scrollend', move);
  new ResizeObserver(move).observe(storyRoot());

  new MutationObserver((records) => {
    move();
    // An animation sets styles many times a second, which changes no outline.
    if (records.some(({ attributeName }) => attributeName !== 'style')) change();
  }).observe(storyRoot(), { childList: true, subtree: true, characterData: true, attributeFilter: ['class', 'style'] });
  // Dialogs open there.
  new MutationObserver(change).observe(document.body, { childList: true });

  const restyle = onceIn(() => {
    restyled();
    moved();
    change();
  }, requestAnimationFrame);
  // Conditions ask for the window's size.
  window.addEventListener(
    'resize',
    onceIn(restyle, (run) => setTimeout(run, SETTLED_MS)),
  );
  new MutationObserver(restyle).observe(document.head, { childList: true, subtree: true, characterData: true });
  // Themes are switched by a class or an attribute of the page.
  const theme = new MutationObserver((records) => {
    if (records.some(isForeign)) restyle();
  });
  for (const element of [document.documentElement, document.body]) {
    theme.observe(element, { attributes: true, attributeOldValue: true });
  }
  return { move };
}

/** The canvas's own marks change no style of the story. */
function isForeign({ target, attributeName, oldValue }: MutationRecord): boolean {
  if (attributeName !== 'class') return !attributeName?.startsWith('data-corvalen-');
  const foreign = (names: string | null) => names?.split(/\s+/).filter((name) => name && !name.startsWith('corvalen-'));
  return String(foreign(oldValue) ?? '') !== String(foreign((target as Element).getAttribute('class')) ?? '');
}

function onceIn(act: () => void, wait: (run: () => void) => unknown): () => void {
  let isWaiting = false;
  return () => {
    if (isWaiting) return;
    isWaiting = true;
    wait(() => {
      isWaiting = false;
      act();
    });
  };
}
