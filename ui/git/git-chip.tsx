/*
 * Puts the repository's standing into the status bar and opens the panel from there. `GitChip`
 * decides whether there is anything to show; `ShownChip` draws the button and handles how the
 * panel closes. Whether the panel is open lives in the shared `gitState`, so other code can open
 * it too, as `askForAuthor` does.
 */
import './git-chip.css';
import { GitBranch } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { PullRequest } from '../../common/project/git.ts';
import { Icon, useEscape, useOutsidePress } from '../kit/kit.ts';
import { lazily } from '../store/lazily.tsx';
import { useStore } from '../store/store.ts';
import { type GitState, gitState, setPanelOpen } from './git-state.ts';

const GitPanel = lazily(async () => (await import('./panel/git-panel.tsx')).GitPanel);

export interface GitChipProps {
  isAgentRunning: boolean;
  /** The cloud's own chip stands beside this one, so that a branch's name alone wouldn't tell whose it is. */
  cloudActive?: boolean;
}

/** The project's repository in the status bar; a press opens all that can be done with it. */
export function GitChip(props: GitChipProps) {
  // A null `mode` passes, since an undecided designer has to see the question. Only 'disabled'
  // hides a repository that is there.
  const isShown = useStore(gitState, (now) => now.available && now.initialized && now.mode !== 'disabled');
  return isShown && <ShownChip {...props} />;
}
GitChip.displayName = 'GitChip';

/**
 * Apart from `GitChip`, so that its hooks and their cleanup end when the chip goes.
 */
function ShownChip({ isAgentRunning, cloudActive = false }: GitChipProps) {
  const state = useStore(gitState, (now) => now);
  const { mode, branch, panelOpen } = state;
  const root = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  // `root` holds the button as well. Were it outside, a press on it would close the panel and its
  // click would open it again.
  useOutsidePress(root, panelOpen, () => setPanelOpen(false));
  const close = () => {
    setPanelOpen(false);
    trigger.current?.focus();
  };
  // Wherever the focus is: a button that is out of use while git works loses it.
  useEscape(panelOpen, close);
  // Without this, `panelOpen` would stay true in the store, and the panel would be open when the
  // chip comes back.
  useEffect(() => () => setPanelOpen(false), []);

  return (
    <div ref={root} className="git-chip">
      <button
        ref={trigger}
        type="button"
        className={`app-status-bar__chip ${mode === null ? 'git-chip__trigger--undecided' : ''}`.trim()}
        title={mode === null ? 'Choose whether to use Git for this project.' : `Git branch ${branch}`.trim()}
        aria-haspopup="dialog"
        aria-expanded={panelOpen}
        onClick={() => setPanelOpen(!panelOpen)}
      >
        <Icon icon={GitBranch} size="small" />
        {cloudActive && mode !== null && branch && <strong>Git</strong>}
        {mode === null ? <span>Git repository found</span> : <Standing {...state} />}
      </button>
      {panelOpen && <GitPanel isAgentRunning={isAgentRunning} onClose={close} />}
    </div>
  );
}

/**
 * Two changed files, one commit ahead and three behind on component/card read
 * `component/card•2↑1↓3`.
 */
function Standing({ branch, dirty, changedFiles, ahead, upstream, behind, github }: GitState) {
  return (
    <>
      <span className="app-status-bar__branch">{branch || 'Git'}</span>
      {dirty && <span className="git-chip__changes">•{changedFiles.length}</span>}
      {ahead > 0 && <span>↑{ahead}</span>}
      {upstream && behind > 0 && <span>↓{behind}</span>}
      {github?.pr && <PullRequestMark {...github.pr} />}
    </>
  );
}

function PullRequestMark({ number, state }: PullRequest) {
  return (
    <span className={state === 'MERGED' ? 'git-chip__merged' : undefined}>
      #{number} {state.toLowerCase()}
    </span>
  );
}
