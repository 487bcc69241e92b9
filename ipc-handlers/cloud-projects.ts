/*
 * Answers requests to list cloud projects, publish the open folder as a snapshot, or check a
 * project out into a directory. Each needs the session from `access`, though publishing turns back
 * before that when no project is open or the copy is not on main. Publishing then resolves the
 * project's key and hands over to `publishProject`, which looks at the copy in the sync's turn and
 * publishes after it.
 */
import { cloudProjects } from '../common/contract/cloud-projects.ts';
import type { Background, SnapshotPublication } from '../common/sync/snapshots.ts';
import { filledText } from '../common/text/filled-text.ts';
import { accountAccess } from '../lib/account/control-plane.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { resolveCloudProjectKey } from '../lib/cloud/folder-project.ts';
import type { TransportConfig } from '../lib/cloud/project-requests.ts';
import { listCloudProjects } from '../lib/cloud/projects.ts';
import { askAboutProject } from '../lib/permissions/approved-commands.ts';
import { readSettings } from '../lib/settings/settings-store.ts';
import { type Copy, openCopy } from '../lib/sync/copy.ts';
import { checkOutProject } from '../lib/sync/project-checkout.ts';
import {
  isListDue,
  isOnMain,
  publishFolder,
  readyForPublication,
  SnapshotLimitError,
} from '../lib/sync/project-snapshot.ts';
import { unlessQuiet } from '../lib/sync/quiet-copy.ts';
import { inSyncTurn } from '../lib/sync/sync-turn.ts';
import { type Desktop, ok, serve } from './serve.ts';

export const registerCloudProjectHandlers = ({ window }: Desktop, startPreview = startStorybookForActiveProject) =>
  serve(cloudProjects, {
    getCloudProjects: async () => ({ projects: await listCloudProjects(await access()) }),
    syncProjectSnapshot: async (options) => {
      const projectRoot = filledText((await readSettings()).projectRoot);
      if (!projectRoot) return { published: false, reason: 'no_project' };
      // Before anybody is asked to sign in. The turn then looks again.
      if (!isOnMain(await openCopy(projectRoot))) return { published: false, reason: 'not_main' };
      const team = await access();
      // Resolved before `publishProject` takes the sync's turn: the user may be asked here whether
      // the folder belongs to a project that was found, and a turn held meanwhile would keep every
      // sync waiting.
      const config = { ...team, projectKey: await resolveCloudProjectKey(projectRoot, team) };
      return publishProject(projectRoot, config, options);
    },
    checkoutCloudProject: async ({ project, slug, directory }) => {
      const team = await access();
      // A filled `project` wins over the slug. An empty one with the slug ` northwind-ui ` gives
      // the key `northwind-ui`; a blank slug alone gives an empty key, which is refused.
      const key = (filledText(project) ?? slug ?? '').trim();
      if (!key) throw new Error('Choose a cloud project to check out.');
      // Noted before the checkout starts, so that `isAwaited` turns false as soon as the window
      // has moved on to another page.
      const { pageNumber } = window;
      const isAwaited = () => window.pageNumber === pageNumber;
      const checkedOut = await checkOutProject(team, { key, slug, directory }, isAwaited);
      // The settings are read after the checkout, so a project opened in the meantime counts.
      // Neither the question nor the preview is awaited, so the reply doesn't hang on the user's
      // answer.
      if (filledText((await readSettings()).projectRoot) === checkedOut.directory) {
        void askAboutProject(checkedOut.directory);
        void startPreview();
      }
      return ok(Promise.resolve(checkedOut));
    },
  });

async function publishProject(
  projectRoot: string,
  config: TransportConfig,
  { isAfresh = false, isBackground = false }: { isAfresh?: boolean } & Background = {},
): Promise<SnapshotPublication> {
  // Opens the copy anew, since the files may have changed between the handler's check and this
  // turn.
  const look = async () => {
    const copy = await openCopy(projectRoot, config);
    // A project that is too large is so until something changes.
    const find = (own: Copy) =>
      readyForPublication(own, { isAfresh }).catch((error) => {
        // Returned as a value so that `isUnchanged` can judge it like any other result; it is
        // thrown again after that. Other errors fail at once.
        if (error instanceof SnapshotLimitError) return error;
        throw error;
      });
    const isUnchanged = (found: Awaited<ReturnType<typeof find>>) => found instanceof Error || 'published' in found;
    // Only a background request whose list isn't due may be cut short as quiet. All others look at
    // the copy in full.
    const ready =
      isBackground && !isListDue(copy) ? await unlessQuiet(copy, 'publication', find, isUnchanged) : await find(copy);
    if (ready instanceof Error) throw ready;
    return { copy, ready };
  };
  const { copy, ready } = await inSyncTurn(look)();
  // A result with `published` is already the final answer. Otherwise the publication runs here,
  // after the turn has ended, so a long one doesn't hold up the sync.
  return 'published' in ready ? ready : publishFolder(copy, ready);
}

async function access() {
  const { controlPlaneUrl, token } = await accountAccess('Sign in to Corvalen to use cloud projects.');
  return { controlPlaneUrl, token };
}
