/*
 * Asks what to do with a folder that can't simply be opened, in one of two forms: use the tokens
 * that were found, or open a folder that has none. The answers go to the `opening` object of
 * `useOpenProject`, which does the work and reports back through its `opening` and `error` fields.
 * An error shows below the buttons while the question stays, so another answer can be tried.
 */
import { Button, Heading } from '../../kit/kit.ts';
import type { PendingOpen } from '../flows/gates.ts';
import { baseName } from '../flows/project.ts';
import type { ProjectOpening } from './use-open-project.ts';

/** What has to be answered before a folder becomes the project. */
export function OpenQuestion({ question, opening }: { question: PendingOpen; opening: ProjectOpening }) {
  const { dir } = question;
  // Only the first proposal is offered. If the list is empty, `found` is undefined and the
  // question falls back to opening the folder anyway, just as for the other status.
  const found = question.status === 'needs-token-import' ? question.proposal.proposals[0] : undefined;
  // A path is set while an attempt runs. All buttons are then disabled, so a second answer can't
  // start beside the first.
  const isBusy = opening.opening !== null;
  return (
    <>
      <Heading level="h1" size="section">
        {found ? 'Use the tokens in this project?' : 'Open this folder anyway?'}
      </Heading>
      <p className="welcome-gate__lead">
        {found ? (
          <>
            <strong>{baseName(dir)}</strong> keeps design tokens in{' '}
            <code>{found.candidate.dir || 'its own folder'}</code>. Corvalen can work with them where they are, and
            notes the place in <code>corvalen.yml</code>.
          </>
        ) : (
          <>
            <strong>{baseName(dir)}</strong> holds no tokens, specs or platforms yet. You can start a design system in
            it.
          </>
        )}
      </p>
      <div className="welcome-gate__actions">
        {found ? (
          <>
            <Button
              size="small"
              disabled={isBusy}
              onClick={() => opening.openWith(dir, { yaml: found.yaml, brands: found.candidate.brands })}
            >
              Use these tokens
            </Button>
            <Button size="small" variant="secondary" disabled={isBusy} onClick={() => opening.openWithout(dir)}>
              Open without them
            </Button>
          </>
        ) : (
          <Button size="small" disabled={isBusy} onClick={() => opening.openAnyway(dir)}>
            Open anyway
          </Button>
        )}
        <Button size="small" variant="ghost" disabled={isBusy} onClick={opening.dropQuestion}>
          Choose another folder
        </Button>
      </div>
      {opening.error && (
        <p className="welcome-gate__error" role="alert">
          {opening.error}
        </p>
      )}
    </>
  );
}
