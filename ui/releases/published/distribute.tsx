/*
 * Offers to turn one version into an installable package and reports how that went. `Distribute`
 * draws everything from the `published` store: first a problem that rules installing out, then a
 * missing target, then the buttons, the progress and the outcome. `deploy` and `buildHere` are
 * started from here, and their results come back through the same store, not as return values. An
 * outcome that lacks packages brings its own button, which follows the `platformJob` store until
 * the installation is over.
 */
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import { Alert, Button, bringIntoView, Spinner } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { isSettingUp, platformJob, setUpPlatform } from '../../workspace/platform-job.ts';
import { DashboardLink } from '../stage/dashboard-link.tsx';
import { installing, type Outcome } from './build-outcome.ts';
import { buildHere, deploy, published, selectedTarget, whyNotInstallable } from './published-releases.ts';
import { inBrand, stripAnsi } from './release-texts.ts';
import { TargetChoice } from './target-choice.tsx';

const COPIED_MS = 2000;

/** Makes the latest version a package: in the cloud, or on this machine. */
export function Distribute({ version, busy }: { version: string; busy: boolean }) {
  const state = useStore(published, (now) => now);
  const { targets, targetId, brand, isDeploying, isBuildingHere, builtVersion, outcome } = state;
  // Without a chosen target there is nothing to build for, so both buttons are off then, as they
  // are while the caller is busy.
  const isRefused = targetId === null || busy;
  const isBuilding = isDeploying || isBuildingHere;
  const problem = whyNotInstallable(state);
  const target = selectedTarget(state);
  // `builtVersion` includes the brand's wording, so it is compared with the version and that
  // wording together. After a switch to another brand or a newer version they differ, and the hint
  // on installing comes back although the old outcome is still in the store.
  const isMade = outcome?.ok && builtVersion === version + inBrand(brand);
  if (problem !== null) {
    // The form says it, too.
    if (state.isFormOpen) return null;
    return (
      <div className="published__distribute">
        <p className="published__text">{problem}</p>
        {targets.length > 1 && <TargetChoice />}
      </div>
    );
  }
  // An empty list proves nothing before loading has ended, or when it failed. In both cases this
  // renders nothing instead of claiming that the project has no target.
  if (targets.length === 0) return state.isLoaded && state.loadError === null && <NoTarget />;
  // The status region stays mounted while its content changes, so that screen readers can announce
  // progress and success. Failures are rendered outside it.
  return (
    <div className="published__distribute">
      {!isMade &&
        (target?.installable?.includes(version) ? (
          <>
            <p className="published__text">{version} is installable.</p>
            <Installing {...installing(target, version)} />
          </>
        ) : (
          <p className="published__text">
            Make {version} installable{inBrand(brand)} so product teams can add it to their projects.
          </p>
        ))}
      {!isBuilding && (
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
      <div className="release-stage__news" role="status">
        {isBuilding && (
          <p className="published__progress">
            <Spinner size="small" announce={false} />
            Building {builtVersion} {isDeploying ? 'in the cloud' : 'on this machine'}… this can take a few minutes.
          </p>
        )}
        {outcome?.ok && <BuildOutcome outcome={outcome} />}
      </div>
      {outcome && !outcome.ok && <BuildOutcome outcome={outcome} />}
    </div>
  );
}

function NoTarget() {
  return (
    <div className="published__distribute">
      <p className="published__text">
        Product teams can’t install a version yet: this project has no target that says where its packages go. Add one
        on the dashboard.
      </p>
      <DashboardLink>Open the dashboard</DashboardLink>
    </div>
  );
}

/**
 * Missing packages are something the user can put right here, so they give a warning and not an
 * error. Colour codes are taken out of the log before it is passed on, so the copied text is free
 * of them, too.
 */
function BuildOutcome({ outcome: { ok, message, remark, command, note, log, lacksPackages } }: { outcome: Outcome }) {
  return (
    <Alert
      ref={bringIntoView}
      variant={ok ? 'success' : lacksPackages ? 'warning' : 'error'}
      className="published__outcome"
    >
      <p className="published__message">{message}</p>
      {remark && <p className="published__message">{remark}</p>}
      <Installing command={command} note={note} />
      {log && <BuildLog text={stripAnsi(log)} />}
      {lacksPackages && <InstallPackages platformId={lacksPackages} />}
    </Alert>
  );
}

/**
 * Both parts are optional: with neither a command nor a note, this renders nothing.
 */
function Installing({ command, note }: Pick<Outcome, 'command' | 'note'>) {
  return (
    <>
      {command && (
        <div className="published__command">
          <code>{command}</code>
          <CopyButton text={command} />
        </div>
      )}
      {note && <p className="published__message">{note}</p>}
    </>
  );
}

function InstallPackages({ platformId }: { platformId: string }) {
  const job = useStore(platformJob, (now) => now.job);
  const isUnderWay = useStore(platformJob, isSettingUp);
  const { error, attempt } = useAttempt();
  // One of before has installed something else, or what is gone by now.
  const [former] = useState(job?.id);
  // A job counts when it is for this platform, has another id than the one found on mounting, and
  // has stopped. With job 4 there at first, job 4 is ignored for good, while job 5 for this
  // platform is over as soon as nothing is being set up.
  const isOver = job?.platformId === platformId && job.id !== former && !isUnderWay;
  // An error of the attempt itself goes before the one that the job has recorded.
  const problem = error ?? (isOver ? job.error : null);
  // Success replaces the button. After a failure the button stays below the message, for another
  // try.
  if (isOver && problem === null) return <p className="published__message">They are installed now.</p>;
  return (
    <>
      {problem !== null && <p className="published__message">{problem}</p>}
      <Button
        variant="secondary"
        size="small"
        loading={isUnderWay}
        onClick={() => attempt(() => setUpPlatform(platformId))}
      >
        {isUnderWay ? 'Installing packages…' : 'Install packages'}
      </Button>
    </>
  );
}

/** The reason of a failure stands at its end. */
function BuildLog({ text }: { text: string }) {
  const lines = useRef<HTMLPreElement>(null);
  // Runs on toggling and not on mounting, because the lines of a closed `details` have no height
  // to scroll by. `nearest` then moves the page no further than it takes to show the opened log.
  const showEnd = ({ currentTarget }: SyntheticEvent) => {
    lines.current?.scrollTo({ top: lines.current.scrollHeight });
    currentTarget.scrollIntoView({ block: 'nearest' });
  };
  return (
    <details className="published__details" onToggle={showEnd}>
      <summary>Build log</summary>
      <pre ref={lines} className="published__pre">
        {text}
      </pre>
      <CopyButton text={text} />
    </details>
  );
}

function CopyButton({ text }: { text: string }) {
  const [isCopied, setIsCopied] = useState(false);
  // The cleanup stops the timer when the button goes away. Copying again while "Copied" is shown
  // changes no state and so doesn't extend it: after presses at 0 and 1500 ms the label still goes
  // back at 2000 ms.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  // A refused clipboard is reported through the `error` of the shared store, as the button has no
  // place for a message.
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setIsCopied(true),
      (error) => published.set({ error: cloudFailureText(error) }),
    );
  return (
    <Button variant="secondary" size="small" onClick={copy}>
      {isCopied ? 'Copied' : 'Copy'}
    </Button>
  );
}
