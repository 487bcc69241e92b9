/*
 * Keeps its state in the document itself, as attributes on the root and a class on the highlighted
 * element.
 */
import { find } from './dom.ts';
import type { StartTool } from './tool.ts';
import { reveal } from './viewport.ts';

const HIGHLIGHT = 'corvalen-highlight';

/** What the story is drawn on, and the outline around one element. */
export const marks: StartTool = () => ({
  messages: {
    backdrop: ({ backdrop, isDark = false }) => {
      document.documentElement.dataset.corvalenBackdrop = backdrop;
      // A message that leaves out isDark also removes the attribute.
      document.documentElement.toggleAttribute('data-corvalen-dark', isDark);
    },
    highlight: ({ selector }) => {
      // Runs before the lookup, so a selector that finds nothing still clears the old highlight.
      for (const marked of document.querySelectorAll(`.${HIGHLIGHT}`)) marked.classList.remove(HIGHLIGHT);
      const element = find(selector);
      if (!element) return;
      element.classList.add(HIGHLIGHT);
      reveal(element);
    },
  },
});
