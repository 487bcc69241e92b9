import { agentRun } from '../../agent/run.ts';
import { isPageCovered } from '../../kit/kit.ts';
import { isCommand } from '../../studio/shortcuts.ts';
import { documents } from '../../workspace/documents.ts';
import { page } from '../../workspace/page.ts';
import { closeDocuments } from './documents.ts';

/** What the keys that a browser has for its own tabs and pages do in the studio. Answers how to end that. */
export function followWindowKeys(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.repeat) return;
    const act = isCommand(event, 'w') ? closeActiveDocument : isCommand(event, 'f') ? goToSearch : null;
    if (!act) return;
    event.preventDefault();
    if (!isPageCovered()) act();
  };
  window.addEventListener('keydown', onKeyDown);
  return () => window.removeEventListener('keydown', onKeyDown);
}

/** Only where its tab can be seen, and is free to be closed. */
function closeActiveDocument(): void {
  const { current } = documents.get();
  if (current && page.get().id === 'components' && !agentRun.get().isRunning) void closeDocuments([current]);
}

function goToSearch(): void {
  // The studio opens its library for that.
  if (page.get().id === 'components') return;
  const fields = document.querySelectorAll<HTMLInputElement>('.app__workspace input[type="search"]');
  const field = [...fields].find((one) => one.checkVisibility({ visibilityProperty: true }));
  field?.focus();
  field?.select();
}
