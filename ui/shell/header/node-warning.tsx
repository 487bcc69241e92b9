/*
 * Warns in a strip about a Node that the check found unsound, until it is dismissed or a sound
 * result replaces the bad one.
 */
import './strip.css';
import { TriangleAlert, X } from 'lucide-react';
import { Button, Icon } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { chooseBundledNode, isNodeSound, nodeCheck } from '../../workspace/node-check.ts';
import { settings } from '../../workspace/settings.ts';

export function NodeWarning() {
  const { result, isDismissed } = useStore(nodeCheck, (now) => now);
  const usesSystemNode = useStore(settings, (now) => now.useSystemNode);
  const { error, isBusy, attempt } = useAttempt();
  // Before the first result there is nothing to warn about. The hooks stay above this return,
  // because React needs the same ones on each render.
  if (!result || isDismissed || isNodeSound(result)) return null;
  // If the switch to the bundled Node fails, that error takes the place of the check's first one.
  // The switch is offered only to those who use the system's Node.
  return (
    <div className="app__strip app__strip--warning" role="status">
      <Icon icon={TriangleAlert} size="small" />
      <span>{error ?? result.errors[0]}</span>
      {usesSystemNode && (
        <Button variant="secondary" size="small" disabled={isBusy} onClick={() => attempt(chooseBundledNode)}>
          Use the bundled one
        </Button>
      )}
      <Button
        variant="ghost"
        size="small"
        aria-label="Dismiss"
        leadingIcon={<Icon icon={X} size="small" />}
        onClick={() => nodeCheck.set({ isDismissed: true })}
      />
    </div>
  );
}
