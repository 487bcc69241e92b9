import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import type { EnabledSkill } from '../../../common/extensions/skills.ts';
import type { ProjectScript } from '../../../common/project/project-scripts.ts';
import type { RunServices } from './run-services.ts';

/** What the services know that a run builds on. */
export interface RunLists {
  pluginTools: readonly ToolDefinition[];
  skills: readonly EnabledSkill[];
  /** Those that run unasked. */
  scripts: readonly ProjectScript[];
  /** Figma's own tool server can be reached. */
  figmaAccounts: boolean;
}

/** Whatever can't be read stays as it was. */
export function createRunLists(services: RunServices) {
  const lists: RunLists = { pluginTools: [], skills: [], scripts: [], figmaAccounts: true };
  const keepOld = () => {};
  const readers = [
    async () => {
      lists.pluginTools = await services.listPluginTools();
    },
    async () => {
      lists.skills = await services.listEnabledSkills();
    },
    async () => {
      lists.scripts = await services.listScripts();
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
