/*
 * Makes the question that is put to the user when a folder and a cloud project share a name. The
 * answer is true for the second button alone; the default and the cancel button are both the
 * first, which keeps the folder separate.
 */
import type { AskAboutCloudProject } from '../lib/cloud/folder-project.ts';
import { askUntilAnswered } from './question-over-window.ts';
import type { Desktop } from './serve.ts';

export function askAboutCloudProjects(desktop: Desktop): AskAboutCloudProject {
  return async (projectRoot, { name }) => {
    const button = await askUntilAnswered(desktop, {
      kind: 'question',
      title: 'Cloud project',
      message: `Does this folder belong to your team's project “${name}”?`,
      detail: `${projectRoot}\n\nThe two go by the same name. If they are one project, the folder is linked to it and kept in step with your team: their changes arrive here, and yours reach them. If not, nothing is sent or replaced.`,
      buttons: ['No, keep it separate', 'Yes, link it'],
      defaultButton: 0,
      cancelButton: 0,
    });
    return button === 1;
  };
}
