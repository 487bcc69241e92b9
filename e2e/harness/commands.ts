import { askAboutCommandsWith } from '../../lib/permissions/approved-commands.ts';
import { freshHome } from './project.ts';

/** For tests about what a project's own commands do: the user allows them all. */
export async function allowCommands(): Promise<void> {
  await freshHome();
  askAboutCommandsWith(async () => true);
}
