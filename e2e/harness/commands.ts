import { askUserWith } from '../../lib/permissions/permission.ts';
import { freshHome } from './project.ts';

/** For tests about what a project's own commands do: the user allows them all. */
export async function allowCommands(): Promise<void> {
  await freshHome();
  askUserWith(async () => true);
}
