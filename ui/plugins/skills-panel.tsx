/*
 * Lists the installed skills and lets them be installed, rescanned and switched, all through one
 * model whose state the cards, messages and dialog are drawn from. The notice that there are none
 * needs a finished load and an empty list; after a first load that failed the list is still null,
 * and only the error is shown. When an install raises a question, the dialog hands the answer back
 * through the question itself.
 */
import { BookOpenText } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { SkillReplacement } from '../../common/extensions/skills.ts';
import { EmptyState, Icon } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { ExtensionCard } from './panel/extension-card.tsx';
import { PanelHead, PanelMessages } from './panel/panel-head.tsx';
import { ReplacementDialog } from './panel/replacement-dialog.tsx';
import { createSkillsPanel } from './panel/skills-state.ts';

/** The skills section of the settings page. */
export function SkillsPanel() {
  // Made on the first render and then kept, so the effect below doesn't load again with each
  // change of state.
  const [panel] = useState(createSkillsPanel);
  const { skills, isLoading, isInstalling, changing, success, error, question } = useStore(panel.state, (now) => now);
  useEffect(() => {
    // Nothing is polled here. A folder that is dropped in while the panel is open appears after a
    // rescan, or with the list that another action brings.
    void panel.load();
  }, [panel]);
  return (
    <div className="skills-panel settings-page__section">
      <PanelHead
        isInstalling={isInstalling}
        installingText="Installing..."
        onInstall={panel.installArchive}
        isLoading={isLoading}
        rescanHint="Rescan skills directory"
        onRescan={panel.rescan}
      >
        <p className="settings-page__hint">
          Install a skill from a <code>.zip</code> archive containing <code>SKILL.md</code>, or drop one into{' '}
          <code>~/.loom-desk/skills/</code> and rescan.
        </p>
      </PanelHead>
      <PanelMessages success={success} error={error} onClose={panel.dismiss} />
      {!isLoading && skills?.length === 0 && (
        <EmptyState size="small" icon={BookOpenText} title="No skills installed." />
      )}
      {skills?.map(({ id, name, version, description, enabled, path }) => (
        <ExtensionCard
          key={id}
          icon={<Icon icon={BookOpenText} size="small" tone="muted" />}
          name={name}
          version={version}
          state={enabled ? { variant: 'success', text: 'Enabled' } : null}
          isOn={enabled}
          isBusy={changing === id}
          onSwitch={(isOn) => panel.setEnabled(id, isOn)}
          description={description}
        >
          <code className="settings-page__path">{path}</code>
        </ExtensionCard>
      ))}
      {question && (
        <ReplacementDialog title={`Replace "${question.replaces.name}"?`} answer={question.answer}>
          <p>
            {described(question.by)} takes the place of {described(question.replaces)}, which is deleted with all that
            its folder holds.
          </p>
          {question.isEnabled && <p>It is switched on, so the agent follows the new one from its next run on.</p>}
        </ReplacementDialog>
      )}
    </div>
  );
}

/**
 * Gives `"Voice" 1.0` with a version and `"Voice"` without one. It may stand below the component,
 * which is rendered only after the whole module has run.
 */
const described = ({ name, version }: SkillReplacement['by']) => `"${name}"${version ? ` ${version}` : ''}`;
