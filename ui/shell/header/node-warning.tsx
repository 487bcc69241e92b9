import './node-warning.css';
import { TriangleAlert, X } from 'lucide-react';
import { Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { nodeCheck } from '../flows/node-check.ts';

export function NodeWarning() {
  const { result, isDismissed } = useStore(nodeCheck, (now) => now);
  if (!result || isDismissed || (result.nodeOk && result.npmOk)) return null;
  return (
    <div className="app__node-warning" role="status">
      <Icon icon={TriangleAlert} size="small" />
      <span>{result.errors[0]}</span>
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
