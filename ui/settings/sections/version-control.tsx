/*
 * Shows what keeps the user's work (Corvalen cloud, Git, both or neither) and lets them set up and
 * switch Git for the project. What is displayed comes from the shared git, project and settings
 * stores, so the git actions need to hand back no result, only a promise. Those actions run
 * through one local helper that tracks busy and error state. The two agent switches save
 * themselves and report their own errors, and all errors meet in a single line at the bottom of
 * the card.
 */
import './version-control.css';
import { GitBranch } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { GitHubStatus } from '../../../common/project/git.ts';
import {
  commitChanges,
  GitRefused,
  type GitState,
  gitState,
  initRepo,
  refresh,
  refreshGitHub,
  setMode,
} from '../../git/git-state.ts';
import { inPlainWords } from '../../git/plain-words.ts';
import { Button, bringIntoView, Card } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { project } from '../../workspace/project.ts';
import { isSignedIn, settings } from '../../workspace/settings.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';
import { SettingSwitch } from '../fields/setting-switch.tsx';
import { useSavedSwitch } from '../fields/use-saved-switch.ts';
import type { SettingsSection } from './settings-section.ts';

export const versionControl: SettingsSection = {
  id: 'git',
  label: 'Version control',
  description: 'Git, GitHub and Corvalen cloud — what tracks your work.',
  icon: GitBranch,
  Body: VersionControlSection,
};

/**
 * Texts for the four combinations of cloud and Git; the section picks one by key.
 */
const KEEPERS = {
  both: {
    name: 'Corvalen cloud + Git',
    meaning:
      'Corvalen cloud keeps shared design work live for your team. Git preserves the project history and handles GitHub collaboration.',
  },
  cloud: {
    name: 'Corvalen cloud',
    meaning:
      'Corvalen cloud syncs design work with your team; Git can be enabled separately for local history and GitHub.',
  },
  git: {
    name: 'Git',
    meaning:
      'Git keeps project history and GitHub collaboration in the repository. Corvalen cloud adds live team sync and review.',
  },
  none: {
    name: 'Local only',
    meaning: 'Your work stays local until you choose Git or connect a Corvalen cloud project.',
  },
};

function VersionControlSection() {
  const git = useStore(gitState, (now) => now);
  const hasProject = useStore(project, (now) => now.root !== null);
  const { error, isBusy, attempt } = useGitAttempt();
  const autoCommit = useSavedSwitch('gitAutoCommit');
  const agentGit = useSavedSwitch('agentGitEnabled');
  // Signing in is not enough: without an open project there is nothing to sync, so the cloud does
  // not count as active.
  const cloudActive = useStore(settings, isSignedIn) && hasProject;
  // Signed in with a project open and Git inactive gives cloud; once Git is active too, both. With
  // no project open, the result is git or none even when signed in.
  const { name, meaning } = KEEPERS[cloudActive ? (git.active ? 'both' : 'cloud') : git.active ? 'git' : 'none'];
  // Somebody may have made a repository in a terminal. Until git is in use here, nothing else looks for one.
  useEffect(() => void refresh(), []);
  // One failure shows at a time, that of a git action before those of the switches. The text is
  // also the key of its wrapper below, so a different message mounts a new element and is brought
  // into view again.
  const failure = error ?? autoCommit.error ?? agentGit.error;
  // The two checks run in turn, and if the first fails GitHub is not asked.
  const checkAgain = async () => {
    await refresh();
    await refreshGitHub();
  };

  // Initialize is offered only while Git is available and the project has no repository, so it
  // disappears once the store reports one.
  return (
    <Card surface="inverted" padding="compact">
      <Field
        label={name}
        state={
          git.available
            ? { variant: 'success', text: git.version ? `Git ${git.version}` : 'Git available' }
            : { variant: 'warning', text: 'Git unavailable' }
        }
      >
        <Hint>
          Corvalen cloud — live sync with your team, design review (change requests), and releases. Git — your
          repository history, CI, and pull requests for engineers. Their branches stay independent.
        </Hint>
        <Detection {...git} />
        <div className="settings-page__actions">
          {git.available && !git.initialized && (
            <Button
              size="small"
              loading={isBusy}
              title="Keeps a history of this project on your computer, with a way back to earlier versions."
              onClick={() => attempt(initialize)}
            >
              Initialize repository
            </Button>
          )}
          <Button size="small" variant="secondary" disabled={isBusy} onClick={() => attempt(checkAgain)}>
            Check again
          </Button>
        </div>
        <Hint>{meaning}</Hint>
        <div className="settings-page__git-switches">
          <SettingSwitch
            isOn={git.mode === 'enabled'}
            onChange={(isOn) => attempt(() => setMode(isOn ? 'enabled' : 'disabled'))}
          >
            Use git for this project
          </SettingSwitch>
          <SettingSwitch isOn={autoCommit.isOn} onChange={autoCommit.change}>
            Commit after each agent run
          </SettingSwitch>
          <SettingSwitch isOn={agentGit.isOn} onChange={agentGit.change}>
            Let the agent use git
          </SettingSwitch>
        </div>
        <Hint>
          The agent can inspect the repository and make commits or branches when useful. Push, pull, and pull requests
          always ask for your permission first.
        </Hint>
        {failure && (
          <div key={failure} ref={bringIntoView}>
            <FailureLine>{failure}</FailureLine>
          </div>
        )}
      </Field>
    </Card>
  );
}

function Detection({ available, version, initialized, remote, github }: GitState) {
  // The labels double as React keys and must stay distinct; rows appear in the order written. A
  // remote named origin on github.com reads "origin · github.com", and a missing host leaves just
  // the name.
  const rows = {
    'Git version': available ? (version ?? 'Available') : 'Not installed',
    Repository: initialized ? 'Initialized' : available ? 'Not initialized' : 'Git unavailable',
    Remote: remote ? [remote.name, remote.host].filter(Boolean).join(' · ') : 'None',
    'GitHub CLI': githubState(github),
  };
  return (
    <dl className="settings-page__git-detection">
      {Object.entries(rows).map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * The order matters, as each answer takes the earlier ones for granted: a tool that is not
 * installed must not be reported as merely signed out. A login without a known user name reads
 * just "Signed in".
 */
function githubState(github: GitHubStatus | null): string {
  if (!github) return 'Not checked';
  if (!github.ghInstalled) return 'Not installed';
  if (!github.ghAuthed) return 'Installed, not signed in';
  return `Signed in${github.ghUser ? ` as ${github.ghUser}` : ''}`;
}

/**
 * Making the repository and making its first commit can fail separately, so a failure here may
 * still leave a repository behind. The store is read afresh in the catch to tell these cases
 * apart.
 */
async function initialize(): Promise<void> {
  try {
    await initRepo();
  } catch (reason) {
    // The repository exists and only the commit's author is lacking, so the user is asked for one
    // and the commit is made afterwards. If the repository was not made either, this falls through
    // to the plain message.
    if (reason instanceof GitRefused && reason.refusal.needsAuthor && gitState.get().initialized) {
      // Returning the promise keeps the button busy until it settles. A rejection from it skips
      // the rewording below and reaches the helper as it is.
      const { askForAuthor } = await import('../../git/ask-for-author.ts');
      // As the first commit would have been.
      return askForAuthor(() => commitChanges('Initial commit', 'leave out'));
    }
    const failure = inPlainWords((reason as Error).message);
    // There is nothing left to initialize, and the button is gone.
    const rest = 'The repository is there now. Make its first commit from the Git panel, at the bottom of the window.';
    // Throwing hands the text to the helper, which shows it. The advice about the Git panel is
    // added only when a repository exists.
    throw new Error(gitState.get().initialized ? `${failure}\n\n${rest}` : failure);
  }
}

function useGitAttempt() {
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  // The work must hand back a promise: something thrown before that would bypass the catch and
  // leave the busy flag on. A rejection becomes the error text, so callers need not handle one.
  const attempt = async (work: () => Promise<void>) => {
    setError(null);
    setIsBusy(true);
    await work().catch((reason: Error) => setError(reason.message));
    // Reached after success and failure alike, because the catch above has already dealt with a
    // rejection.
    setIsBusy(false);
  };
  return { error, isBusy, attempt };
}
