/*
 * Shows the current project directory and lets the user pick another through the shell's directory
 * dialog. A picked folder goes to the workspace's open routine, whose outcome decides between a
 * success line here and a handover to the welcome page. Errors thrown on the way end up in the
 * failure line.
 */
import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { getBridge } from '../../bridge/shell.ts';
import { Button, Card, Icon } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { openProjectDirectory } from '../../workspace/open-project.ts';
import { settings } from '../../workspace/settings.ts';
import { visitWelcomeToOpen } from '../../workspace/welcome-visit.ts';
import { FailureLine, Field, Hint, SuccessLine } from '../fields/field.tsx';

export function ProjectRoot() {
  const [opened, setOpened] = useState<string | null>(null);
  const { error, attempt } = useAttempt();
  const stored = useStore(settings, (now) => now.projectRoot);
  // The folder just opened wins over the stored root, so the new path shows even before the
  // settings store has it.
  const root = opened ?? stored;
  const browse = () =>
    attempt(async () => {
      // Clearing first takes away the success line of an earlier pick, and the path falls back to
      // the stored root while the dialog is open.
      setOpened(null);
      const folder = await getBridge().selectDirectory();
      // No folder means nothing was picked, so the project stays as it was.
      if (!folder) return;
      const outcome = await openProjectDirectory(folder);
      if (outcome.status === 'opened') setOpened(folder);
      else if ('dir' in outcome) visitWelcomeToOpen(outcome);
    });
  return (
    <Card surface="inverted" padding="compact">
      <Field
        label="Project Root"
        state={root ? { variant: 'success', text: 'Configured' } : { variant: 'warning', text: 'Not set' }}
      >
        <div className="settings-page__row">
          {root ? <code className="settings-page__path">{root}</code> : <span>No directory selected</span>}
          <Button variant="secondary" size="small" leadingIcon={<Icon icon={FolderOpen} />} onClick={browse}>
            Browse…
          </Button>
        </div>
        <FailureLine>{error}</FailureLine>
        {opened && <SuccessLine>Project root saved. Reloading…</SuccessLine>}
        <Hint>
          The directory containing your design system, including <code>specs/</code>, <code>tokens/</code>, and{' '}
          <code>platforms/</code>.
        </Hint>
      </Field>
    </Card>
  );
}
