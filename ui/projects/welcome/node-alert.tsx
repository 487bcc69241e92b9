/*
 * Lists what a check of Node.js and npm found wrong, with one button as the way out. Which button
 * depends on the stored setting, and a failure of the button's own action joins the list as its
 * last line.
 */
import type { NodeNpmCheck } from '../../../common/account/settings.ts';
import { Alert, Button } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { checkNode, chooseBundledNode } from '../../workspace/node-check.ts';
import { settings } from '../../workspace/settings.ts';

/** What keeps the libraries' tools from running, with the way out: without them there is no new project. */
export function NodeAlert({ check }: { check: NodeNpmCheck }) {
  // Decides both the label and the action: true offers the switch to the bundled Node.js, false
  // only repeats the check.
  const usesSystemNode = useStore(settings, (now) => now.useSystemNode);
  const { error, isBusy, attempt } = useAttempt();
  return (
    <Alert
      variant="warning"
      className="welcome__message"
      action={
        <Button
          variant="secondary"
          size="small"
          disabled={isBusy}
          onClick={() => attempt(usesSystemNode ? chooseBundledNode : checkNode)}
        >
          {usesSystemNode ? 'Use the bundled Node.js' : 'Check again'}
        </Button>
      }
    >
      {[...check.errors, ...(error ? [error] : [])].map((line) => (
        <p key={line}>{line}</p>
      ))}
    </Alert>
  );
}
