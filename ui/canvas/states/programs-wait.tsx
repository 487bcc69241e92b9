/*
 * Offers to run the project's programs in place of a preview: the button is disabled while the
 * request is under way, and an error takes the place of the explanation, with the button still
 * there for another attempt.
 */
import { Eye } from 'lucide-react';
import { Button, EmptyState } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { askToRunPrograms } from '../../workspace/programs.ts';

/** In place of a preview whose tools the designer hasn't let run. */
export function ProgramsWait({ isCover = false }: { isCover?: boolean }) {
  const { error, isBusy, attempt } = useAttempt();
  return (
    <EmptyState
      className={`preview-state ${isCover ? 'preview-state--cover' : ''}`.trim()}
      size="large"
      icon={Eye}
      title="You are only looking so far"
      description={
        error ?? 'This component is shown by programs that lie in the project’s folder, and they wait for your word.'
      }
      actions={
        <Button variant="secondary" disabled={isBusy} onClick={() => attempt(askToRunPrograms)}>
          Run them
        </Button>
      }
    />
  );
}
