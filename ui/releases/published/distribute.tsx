import { useEffect, useState } from 'react';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import { Alert, Button, bringIntoView, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { buildHere, deploy, type Outcome, published } from './published-releases.ts';
import { stripAnsi } from './release-texts.ts';
import { TargetChoice } from './target-choice.tsx';

const COPIED_MS = 2000;

/** Makes the latest version a package: in the cloud, or on this machine. */
export function Distribute({ version, busy }: { version: string; busy: boolean }) {
  const state = useStore(published, (now) => now);
  const { targets, targetId, isDeploying, isBuildingHere, builtVersion, outcome } = state;
  if (targets.length === 0) return null;
  const isRefused = targetId === null || busy;
  return (
    <div className="published__distribute">
      <p className="published__text">Make {version} installable so product teams can add it to their projects.</p>
      {isDeploying || isBuildingHere ? (
        <p className="published__progress" role="status">
          <Spinner size="small" announce={false} />
          Building {builtVersion} {isDeploying ? 'in the cloud' : 'on this machine'}… this can take a few minutes.
        </p>
      ) : (
        <div className="published__row">
          <TargetChoice />
          <Button variant="secondary" size="small" disabled={isRefused} onClick={() => deploy(version)}>
            Deploy
          </Button>
          <Button
            variant="tertiary"
            size="small"
            title="Build the package with this machine's toolchain instead of in the cloud"
            disabled={isRefused}
            onClick={() => buildHere(version)}
          >
            Build on this machine
          </Button>
        </div>
      )}
      {outcome && <BuildOutcome outcome={outcome} />}
    </div>
  );
}

function BuildOutcome({ outcome: { ok, message, command, log } }: { outcome: Outcome }) {
  return (
    <Alert ref={bringIntoView} variant={ok ? 'success' : 'error'} className="published__outcome">
      <p className="published__message">{message}</p>
      {command && <InstallCommand command={command} />}
      {log && (
        <details className="published__details">
          <summary>Build log</summary>
          <pre className="published__pre">{stripAnsi(log)}</pre>
        </details>
      )}
    </Alert>
  );
}

function InstallCommand({ command }: { command: string }) {
  const [isCopied, setIsCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = () =>
    navigator.clipboard.writeText(command).then(
      () => setIsCopied(true),
      (error) => published.set({ error: cloudFailureText(error) }),
    );
  return (
    <div className="published__command">
      <code>{command}</code>
      <Button variant="secondary" size="small" onClick={copy}>
        {isCopied ? 'Copied' : 'Copy'}
      </Button>
    </div>
  );
}
