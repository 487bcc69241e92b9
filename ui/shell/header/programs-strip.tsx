/*
 * Tells that the project's programs are waiting and offers to run them, with the state kept in the
 * programs store.
 */
import './strip.css';
import { Eye } from 'lucide-react';
import { useEffect } from 'react';
import { Button, Icon } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { askToRunPrograms, followPrograms, programs } from '../../workspace/programs.ts';

/** Says on every page what waits, and has the way on. */
export function ProgramsStrip() {
  const { areWaiting } = useStore(programs, (now) => now);
  const { error, isBusy, attempt } = useAttempt();
  // Stands before the early return, so that the store is followed even while the strip is hidden.
  useEffect(followPrograms, []);
  if (!areWaiting) return null;
  // After a failed attempt the error replaces the explanation, and the button stays for another
  // try.
  return (
    <div className="app__strip" role="status">
      <Icon icon={Eye} size="small" />
      <span>
        {error ??
          'You are only looking at this project. Its programs wait: previews, token builds, hooks, checks and installations.'}
      </span>
      <Button variant="secondary" size="small" disabled={isBusy} onClick={() => attempt(askToRunPrograms)}>
        Run them
      </Button>
    </div>
  );
}
