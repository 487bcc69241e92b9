/*
 * Asks whether to open a folder in which no design system project was recognised, with its path as
 * the heading. Back returns to the first view, and Open Anyway hands the same path to the welcome
 * hook, whose error appears below the buttons.
 */
import { Alert, Button, Logo } from '../../kit/kit.ts';
import type { useWelcome } from './use-welcome.ts';

/** A folder that may be the wrong one. */
export function OpenConfirm({ directory, welcome }: { directory: string; welcome: ReturnType<typeof useWelcome> }) {
  // A path while a folder is being opened, null otherwise.
  const isOpening = welcome.opening !== null;
  return (
    <div className="welcome__question">
      <h1 className="welcome__name">
        <Logo surface="dark" />
      </h1>
      <Alert variant="warning" announce={false} heading={directory}>
        This directory doesn't appear to contain a design system project. No <code>tokens/</code>,{' '}
        <code>platforms/</code>, or <code>specs/</code> directories were found.
      </Alert>
      <div className="welcome__buttons">
        <Button variant="secondary" onClick={welcome.back}>
          Back
        </Button>
        <Button loading={isOpening} onClick={() => welcome.openAnyway(directory)}>
          Open Anyway
        </Button>
      </div>
      {welcome.error && <Alert variant="error">{welcome.error}</Alert>}
    </div>
  );
}
