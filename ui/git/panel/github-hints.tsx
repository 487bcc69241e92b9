/*
 * Suggests installing the GitHub CLI, or signing in to it, depending on what gitState last heard
 * about GitHub. Both hints share one layout, whose 'Check again' button refreshes that answer;
 * once it reports a signed-in CLI, the hint disappears. Their buttons run through attempt, which
 * writes the outcome into gitWork for the panel's message line.
 */
import { type ReactNode, useState } from 'react';
import { saveSettings } from '../../bridge/settings.ts';
import { getShellPlatform } from '../../bridge/shell.ts';
import { Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { mirrorSettings, settings } from '../../workspace/settings.ts';
import { gitState, refreshGitHub } from '../git-state.ts';
import { gitWork } from './git-work.ts';

const INSTALL_COMMANDS: Record<string, string> = {
  darwin: 'brew install gh',
  win32: 'winget install --id GitHub.cli',
};
const LINUX_INSTRUCTIONS = 'https://github.com/cli/cli/blob/trunk/docs/install_linux.md';
const CLI_SITE = 'https://cli.github.com';
const SIGN_IN = 'gh auth login';

/** What would make pull requests a matter of one press. */
export function GitHubHints() {
  // Without a remote this is false, so the hints also appear before a project has one.
  const isElsewhere = useStore(gitState, (now) => now.remote?.isGitHub === false);
  const github = useStore(gitState, (now) => now.github);
  const isDismissed = useStore(settings, (now) => now.ghNudgeDismissed);
  // Until the first answer about GitHub arrives, nothing is suggested.
  if (isElsewhere || !github || github.ghAuthed) return null;
  if (github.ghInstalled) return <SignInHint />;
  return !isDismissed && <InstallHint />;
}

function InstallHint() {
  // Any platform without an entry, an unknown one included, gets the link to the Linux
  // instructions instead of a command.
  const command = INSTALL_COMMANDS[getShellPlatform() ?? ''];
  const dismiss = () =>
    attempt(async () => {
      // Saving comes first: if it fails, the mirrored settings stay as they were, the hint remains
      // and the error is shown.
      await saveSettings({ ghNudgeDismissed: true });
      mirrorSettings({ ghNudgeDismissed: true });
    });
  return (
    <Hint heading="Install GitHub CLI for one-click pull requests" action={{ label: 'Dismiss', act: dismiss }}>
      {command ? (
        <code>{command}</code>
      ) : (
        <OutsideLink href={LINUX_INSTRUCTIONS}>Linux installation instructions</OutsideLink>
      )}
      <OutsideLink href={CLI_SITE}>GitHub CLI</OutsideLink>
    </Hint>
  );
}

function SignInHint() {
  const copy = () => attempt(() => navigator.clipboard.writeText(SIGN_IN), 'Copied. Paste it into a terminal.');
  return (
    <Hint heading="Sign in to GitHub CLI" action={{ label: 'Copy command', act: copy }}>
      <span>
        Run <code>{SIGN_IN}</code> to create pull requests from Corvalen.
      </span>
    </Hint>
  );
}

interface HintProps {
  heading: string;
  action: { label: string; act: () => void };
  children: ReactNode;
}

function Hint({ heading, action, children }: HintProps) {
  const [isChecking, setIsChecking] = useState(false);
  const check = async () => {
    setIsChecking(true);
    // attempt turns a rejected refresh into a message, so the line after it still runs and the
    // button stops loading.
    await attempt(refreshGitHub);
    setIsChecking(false);
  };
  return (
    <section className="git-panel__section">
      <h3 className="git-panel__question">{heading}</h3>
      <p className="git-panel__text git-panel__row">{children}</p>
      <div className="git-panel__row">
        <Button size="small" variant="secondary" loading={isChecking} onClick={check}>
          Check again
        </Button>
        <Button size="small" variant="ghost" onClick={action.act}>
          {action.label}
        </Button>
      </div>
    </section>
  );
}

function OutsideLink({ href, children }: { href: string; children: string }) {
  return (
    <a className="git-panel__link" href={href} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  );
}

/**
 * Lighter than runGitAction: it never sets busy, so the git controls stay usable meanwhile, and it
 * leaves an open question or help alone.
 */
async function attempt(work: () => Promise<void>, notice: string | null = null): Promise<void> {
  // Clears the previous message first, so that an old error can't hide the new notice.
  gitWork.set({ error: null, notice: null });
  await work().then(
    () => gitWork.set({ notice }),
    (reason: Error) => gitWork.set({ error: reason.message }),
  );
}
