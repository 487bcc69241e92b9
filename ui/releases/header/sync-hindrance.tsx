import { backgroundSync } from '../../cloud/background-sync.ts';
import { Alert } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { SignInAgain } from './sign-in-again.tsx';

/** What only the designer can clear out of the sync's way, and how. */
export function SyncHindrance() {
  const { error, obstacle } = useStore(backgroundSync, (now) => now);
  if (error === null) return null;
  if (obstacle === 'session-ended') return <SignInAgain reason={error} />;
  if (obstacle !== 'paused' && obstacle !== 'git-at-work' && obstacle !== 'broken-settings') return null;
  return (
    <Alert variant="warning" announce={false}>
      {error}
    </Alert>
  );
}
