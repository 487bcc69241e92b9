import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import type { EnabledSkill } from '../../../common/extensions/skills.ts';
import type { ProjectScript } from '../../../common/project/project-scripts.ts';
import type { RunServices } from './run-services.ts';

/** What the services know that a run builds on. */
export interface RunLists {
  pluginTools: readonly ToolDefinition[];
  /** By name: the plugins whose tools are missing, since their server has ended. */
  lostPlugins: readonly string[];
  skills: readonly EnabledSkill[];
  /** The project's scripts that run unasked. */
  scripts: readonly ProjectScript[];
  /** All that the active platform's library asks for. */
  packages: readonly string[];
  /** Figma's own tool server can be reached. */
  figmaAccounts: boolean;
}

function packagesIn(manifest: string): string[] {
  const { dependencies, peerDependencies, devDependencies } = JSON.parse(manifest);
  return Object.keys({ ...dependencies, ...peerDependencies, ...devDependencies });
}

/** For a request right after the start. Nobody shall wait for tools that they may not need. */
const FIGMA_LIMIT_S = 3;

/** Whatever can't be read stays as it was. */
export function createRunLists(services: RunServices) {
  const lists: RunLists = {
    pluginTools: [],
    lostPlugins: [],
    skills: [],
    scripts: [],
    packages: [],
    // Offered only once that is known: a list of tools that changes costs the provider's cache.
    figmaAccounts: false,
  };
  const keepOld = () => {};
  const readers = [
    async () => {
      lists.pluginTools = await services.listPluginTools();
    },
    async () => {
      lists.lostPlugins = (await services.listPlugins()).filter(({ lost }) => lost).map(({ name }) => name);
    },
    async () => {
      lists.skills = await services.listEnabledSkills();
    },
    async () => {
      lists.scripts = await services.listScripts();
    },
    async () => {
      // Never another platform's.
      lists.packages = [];
      lists.packages = packagesIn((await services.readFile('package.json')).content);
    },
  ];
  const readFigma = async () => {
    lists.figmaAccounts = await services.figmaAuthStatus().then(
      ({ mcp }) => mcp.available,
      () => true,
    );
  };
  let figma: Promise<void> | null = null;
  return {
    /** When the studio opens: a run whose own reading fails then has something to go by. */
    async readFirst(): Promise<void> {
      figma ??= readFigma();
      await Promise.all([figma, ...readers.map((read) => read().catch(keepOld))]);
    },
    async refresh(): Promise<RunLists> {
      for (const read of readers) await read().catch(keepOld);
      figma ??= readFigma();
      const over = new AbortController();
      await Promise.race([figma, services.sleep(FIGMA_LIMIT_S, over.signal).catch(keepOld)]);
      over.abort();
      return { ...lists };
    },
  };
}
