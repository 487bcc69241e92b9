/*
 * Shows one view of the way into a project at a time, picked by the phase that useWelcome holds:
 * the start, cloud projects, a running creation, or a folder that needs confirming or a token
 * config. The callbacks given to the views lead back into that hook, which moves to the next
 * phase. The new project wizard stands apart from the others: it stays mounted but hidden while
 * its draft is worth keeping, so a failed creation can return to it.
 */
import './welcome-screen.css';
import { Activity, useState } from 'react';
import { CloudProjects } from './cloud/cloud-projects.tsx';
import { ScaffoldProgress } from './scaffold/scaffold-progress.tsx';
import { TokenImportScreen } from './token-import/token-import-screen.tsx';
import { OpenConfirm } from './welcome/open-confirm.tsx';
import { StartView } from './welcome/start-view.tsx';
import { useWelcome, type WelcomeView } from './welcome/use-welcome.ts';
import type { WelcomeScreenProps } from './welcome/welcome-props.ts';
import { NewProjectWizard } from './wizard/new-project-wizard.tsx';

/** The way into a project: a recent one, a folder, a new one, or one of the team's. */
export function WelcomeScreen(props: WelcomeScreenProps) {
  const welcome = useWelcome(props.initialPhase ?? 'choose', props.pendingOpen ?? null);
  // Without an account there are no cloud projects to stay with.
  const view: WelcomeView =
    welcome.view.phase === 'cloud-projects' && !props.cloudProjectsEnabled ? { phase: 'choose' } : welcome.view;
  // What was chosen for a new project is still there when creating it has failed.
  const [hasDraft, setHasDraft] = useState(false);
  const isNaming = view.phase === 'naming';
  // Set during render, so React renders again at once with the wizard in place. The check for an
  // existing draft keeps this from looping.
  if (isNaming && !hasDraft) setHasDraft(true);
  // Cancelling is what throws the draft away, by unmounting the wizard. Leaving the naming phase
  // in another way, such as by creating the project, just hides it.
  const cancelWizard = () => {
    setHasDraft(false);
    welcome.back();
  };
  // A hidden Activity keeps the state of its children, so the wizard's inputs survive while
  // another view is shown. The main element is keyed by phase and so is built anew when the phase
  // changes.
  return (
    <>
      {hasDraft && (
        <Activity mode={isNaming ? 'visible' : 'hidden'}>
          <NewProjectWizard onBack={cancelWizard} onCreate={welcome.create} />
        </Activity>
      )}
      {!isNaming && (
        <main
          key={view.phase}
          className={`welcome app__gate app__appear ${view.phase === 'token-import' ? 'welcome--wide' : ''}`.trim()}
        >
          <div className="welcome__content">
            {view.phase === 'choose' && <StartView {...props} welcome={welcome} />}
            {view.phase === 'scaffolding' && <ScaffoldProgress {...view} onBack={welcome.back} />}
            {view.phase === 'cloud-projects' && <CloudProjects {...props} onBack={welcome.back} />}
            {'pending' in view &&
              (view.pending.status === 'needs-token-import' ? (
                <TokenImportScreen
                  directory={view.pending.dir}
                  proposal={view.pending.proposal}
                  onBack={welcome.back}
                  onSkip={() => welcome.commit(view.pending.dir)}
                  onWritten={() => welcome.commit(view.pending.dir)}
                />
              ) : (
                <OpenConfirm directory={view.pending.dir} welcome={welcome} />
              ))}
          </div>
        </main>
      )}
    </>
  );
}
WelcomeScreen.displayName = 'WelcomeScreen';
