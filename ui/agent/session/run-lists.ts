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

/** Whatever can't be read stays as it was. */
export function createRunLists(services: RunServices) {
  const lists: RunLists = {
    pluginTools: [],
    lostPlugins: [],
    skills: [],
    scripts: [],
    packages: [],
    figmaAccounts: true,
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
  return {
    /** When the studio opens: a run whose own reading fails then has something to go by. */
    async readFirst(): Promise<void> {
      const readFigma = async () => {
        lists.figmaAccounts = (await services.figmaAuthStatus()).mcp.available;
      };
      await Promise.all([...readers, readFigma].map((read) => read().catch(keepOld)));
    },
    async refresh(): Promise<RunLists> {
      for (const read of readers) await read().catch(keepOld);
      return { ...lists };
    },
  };
}
