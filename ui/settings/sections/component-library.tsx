/*
 * Shows the folder of the component library that the active platform uses and lets the user pick
 * another. Everything comes from the `platforms` store, from which `chosenLibrary` derives the
 * folder. The button is there only while the project isn't in the cloud, and it is blocked while a
 * search or the agent runs, since the agent works in that folder.
 */
import { useAgentRunning } from '../../agent/run.ts';
import { Button, Card } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { offerOtherLibrary } from '../../workspace/library-offer.ts';
import { chosenLibrary, platforms } from '../../workspace/platforms.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';

/** Which of the project's own libraries the active platform uses; nothing for one that was set up here. */
export function ComponentLibrary() {
  const now = useStore(platforms, (all) => all);
  const isAgentRunning = useAgentRunning();
  const { error, isBusy, attempt } = useAttempt();
  const folder = chosenLibrary(now);
  // This return has to stay below the hooks: React needs the same hooks in the same order on each
  // render, and `folder` can change between null and a path.
  if (folder === null) return null;
  const { active, all, isInCloud } = now;
  // Falls back to the platform's id if no entry in the list matches, so the label is never
  // "undefined library".
  const name = all.find(({ id }) => id === active)?.name ?? active;
  return (
    <Card surface="inverted" padding="compact">
      <Field label={`${name} library`}>
        <div className="settings-page__row">
          <code className="settings-page__path">{folder}</code>
          {!isInCloud && (
            <Button
              variant="secondary"
              size="small"
              disabled={isBusy || isAgentRunning}
              title={isAgentRunning ? 'The agent is working in it' : undefined}
              onClick={() => attempt(() => offerOtherLibrary(folder))}
            >
              {isBusy ? 'Looking…' : 'Use another…'}
            </Button>
          )}
        </div>
        <FailureLine>{error}</FailureLine>
        <Hint>
          {isInCloud
            ? 'The folder that holds the components. It stays this one, since the project is in the cloud: your teammates’ files would move along.'
            : 'The folder that holds the components. Once the project is in the cloud, it stays.'}
        </Hint>
      </Field>
    </Card>
  );
}
