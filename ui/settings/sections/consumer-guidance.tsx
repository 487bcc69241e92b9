/*
 * Offers a button that writes or refreshes the agent guidance of the open project, and reports the
 * result below it. A click clears the last result, calls the bridge, and turns the answer into one
 * sentence through `tell`. The block for results is mounted only when there is something to say,
 * and `bringIntoView` receives it as its ref.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { ConsumerGuidanceResult } from '../../../common/project/consumer-guidance.ts';
import { counted } from '../../../common/text/counted.ts';
import { refreshConsumerGuidance } from '../../bridge/settings.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { Button, bringIntoView, Card, Icon } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { project } from '../../workspace/project.ts';
import { FailureLine, Field, Hint, SuccessLine } from '../fields/field.tsx';

export function ConsumerGuidance() {
  // Within the desktop shell a project counts as open once the store has a root. Outside the shell
  // one is taken for granted: a null root disables the button on the desktop but not in a browser.
  const hasProject = useStore(project, (now) => now.root !== null) || !isDesktopShell();
  const [result, setResult] = useState<string | null>(null);
  const { error, isBusy, attempt } = useAttempt();
  const refresh = () => {
    // Without this, a refresh that fails after a successful one would show the old success beside
    // the new error.
    setResult(null);
    // If the call rejects, `setResult` is never reached; the result stays null and the reason
    // comes out as `error`.
    return attempt(async () => setResult(tell(await refreshConsumerGuidance())));
  };
  return (
    <Card surface="inverted" padding="compact">
      <Field label="Consumer guidance">
        <Hint>
          Add or refresh agent instructions, a component index and a local UI skill for this design system. Existing
          projects can opt in here. Your instructions outside Corvalen’s marked sections are preserved. Guidance stays
          current after component edits in Corvalen; refresh here after external edits.
        </Hint>
        <div>
          <Button
            variant="secondary"
            size="small"
            leadingIcon={<Icon icon={RefreshCw} size="small" />}
            disabled={isBusy || !hasProject}
            onClick={refresh}
          >
            {isBusy ? 'Refreshing…' : 'Refresh consumer guidance'}
          </Button>
        </div>
        {(result || error) && (
          <div ref={bringIntoView}>
            {result && <SuccessLine>{result}</SuccessLine>}
            <FailureLine>{error}</FailureLine>
          </div>
        )}
      </Field>
    </Card>
  );
}

/**
 * Warnings don't make the refresh a failure; they are added to the success line. No updated files
 * and the one warning "Index skipped." give "Guidance is up to date. Index skipped."
 */
function tell({ updated, warnings }: ConsumerGuidanceResult): string {
  const done = updated.length > 0 ? `Updated ${counted(updated.length, 'file')}.` : 'Guidance is up to date.';
  return [done, ...warnings].join(' ');
}
