/**
 * The studio for those who build it: the interface comes from a Vite server and follows every change, and stand-ins answer
 * for the outside services.
 */
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createServer } from 'vite';
import { runtimeFolder, runtimeLayout } from '../lib/process/node-paths.ts';
import { putFirstOnPath } from '../lib/process/search-path.ts';
import { withCloud } from '../stand-ins/cloud/cloud.ts';
import { controlPlane } from '../stand-ins/control-plane.ts';
import { takeUsageEvents } from '../stand-ins/diagnostics.ts';
import { FigmaToolServer } from '../stand-ins/figma-tools.ts';
import { ModelProvider } from '../stand-ins/model-provider.ts';
import { smallChange } from '../stand-ins/small-change.ts';
import { figmaPluginRoutes } from './figma-plugin-routes.ts';
import { root } from './prepare.ts';

type StandIns = Awaited<ReturnType<typeof startStandIns>>;

/** Sets this process up for a studio that keeps all it has in a folder, with a sample project that is made only once. */
export async function openSampleStudio(home: string): Promise<void> {
  moveInto(home);
  const standIns = await startStandIns();
  const vite = await createServer({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    plugins: [figmaPluginRoutes(openFigmaPlugin)],
  });
  await vite.listen();
  process.env.CORVALEN_DEV_URL = vite.resolvedUrls?.local[0];

  await openFigmaPlugin();
  await signIn(standIns);
  const sample = join(home, 'Northwind');
  if (!existsSync(sample)) await createSample(sample);
  await linkSample(sample, standIns);
}

/** Settings, browser profile and sign-ins of the developer's own studio stay out of it. npm and git stay as they are. */
function moveInto(folder: string): void {
  mkdirSync(folder, { recursive: true });
  const { env } = process;
  const own = env.HOME ?? env.USERPROFILE ?? '';
  env.npm_config_userconfig ??= join(own, '.npmrc');
  env.npm_config_cache ??= join(own, '.npm');
  env.GIT_CONFIG_GLOBAL ??= join(own, '.gitconfig');
  Object.assign(env, { HOME: folder, USERPROFILE: folder, APPDATA: folder });
  delete env.XDG_CONFIG_HOME;
  // A run from source takes the system's Node.js, which may be too old for the libraries' tools.
  env.SHELL = '/bin/false';
  putFirstOnPath(runtimeLayout(runtimeFolder(join(root, 'resources'))).pathFolder, env);
}

/** Both halves read these names. */
async function startStandIns() {
  const plane = controlPlane();
  takeUsageEvents(plane);
  const target = { id: 1, kind: 'npm' as const, package_name: '@northwind/ui', registry_url: null, platform: '' };
  const project = withCloud(plane).addProject({ slug: 'northwind', name: 'Northwind', targets: [target] });
  // What the cloud builds, it has built after a while.
  const later = { queued: 'running', running: 'succeeded', succeeded: 'succeeded', failed: 'failed' } as const;
  setInterval(() => {
    for (const deployment of project.deployments) deployment.status = later[deployment.status];
  }, 5000).unref();
  await plane.start();
  const model = await new ModelProvider().start();
  model.otherwise = smallChange;
  process.env.VITE_CORVALEN_CONTROL_PLANE_URL = plane.address;
  process.env.VITE_CORVALEN_HOSTED_BASE_URL = model.address;
  const figma = await new FigmaToolServer().start();
  process.env.CORVALEN_FIGMA_MCP_URL = `${figma.address}/mcp`;
  process.env.CORVALEN_FIGMA_MCP_CLIENT_ID = figma.clientId;
  return { plane, project };
}

async function openFigmaPlugin() {
  const { figmaPluginBridge } = await import('../lib/figma/plugin-bridge.ts');
  const { localPluginOps } = await import('../lib/figma/plugin-operations.ts');
  figmaPluginBridge.start();
  return localPluginOps(figmaPluginBridge);
}

/** Anew at each start: the stand-in forgets its sessions. */
async function signIn({ plane }: StandIns): Promise<void> {
  // Only now: what it reads of the environment is set.
  const { writeSettings } = await import('../lib/settings/settings-store.ts');
  const [team] = plane.teams;
  await writeSettings({
    corvalenSessionToken: plane.openSession(),
    corvalenTeamName: team?.name,
    corvalenTeamSlug: team?.slug,
    corvalenUserName: plane.user.name,
    corvalenUserEmail: plane.user.email,
  });
}

/** To the project of its name, which the studio would ask about otherwise. The stand-in makes a new one at each start. */
async function linkSample(sample: string, { plane, project }: StandIns): Promise<void> {
  const { joinCloudProject } = await import('../lib/cloud/folder-project.ts');
  const access = { controlPlaneUrl: plane.address, token: null };
  if (!project.uuid || !existsSync(sample)) return;
  // What was agreed with the one before.
  for (const name of ['sync.json', 'checkout-snapshot.json']) rmSync(join(sample, '.corvalen', name), { force: true });
  await joinCloudProject(sample, access, project.uuid);
}

async function createSample(sample: string): Promise<void> {
  console.log('Creating a sample project (once, a minute or two) …');
  const { writeSettings } = await import('../lib/settings/settings-store.ts');
  const { TERMS_VERSION } = await import('../ui/terms/terms-version.ts');
  await writeSettings({ provider: 'corvalen', aiSetupCompleted: true, termsAcceptedVersion: TERMS_VERSION });
  const { createProject } = await import('../e2e/harness/new-project.ts');
  const events = await createProject(sample, {
    starterComponents: ['badge', 'button', 'typography', 'card', 'form', 'accordion'],
  });
  const last = events.at(-1);
  if (last?.type === 'error') console.error(`There is no sample project: ${last.message}`);
}
