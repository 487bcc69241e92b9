/*
 * Serves the making of a project and the import of its tokens. The import goes in two calls:
 * `proposeTokenConfig` builds a proposal, and `writeTokenConfig` writes the yaml that the caller
 * hands back.
 */
import { projectScaffold } from '../common/contract/project-scaffold.ts';
import { startStorybookForActiveProject } from '../lib/canvas/active-storybook.ts';
import { askSingleShotLLM } from '../lib/model/ask-once.ts';
import { TOKEN_LAYOUT_DOCS_URL, validateProjectDirectory } from '../lib/projects/project-directory.ts';
import { scaffoldProject } from '../lib/projects/project-scaffold.ts';
import { buildImportProposal } from '../lib/tokens/import-proposal.ts';
import { llmScriptSelector } from '../lib/tokens/script-question.ts';
import { writeCorvalenConfig } from '../lib/tokens/write-config.ts';
import { type Desktop, ok, serve } from './serve.ts';

export const registerProjectScaffoldHandlers = ({ window }: Desktop) =>
  serve(projectScaffold, {
    // A rejection of `scaffoldProject` reaches the caller in place of a job id.
    scaffoldProject: async ({ directory, options }) => {
      const { id } = await scaffoldProject(directory, options, window, startStorybookForActiveProject);
      return { ok: true, jobId: id };
    },
    validateProjectDirectory: ({ directory }) => validateProjectDirectory(directory),
    // The model is handed in as the means of choosing a script, so `buildImportProposal` needn't
    // know which one answers.
    proposeTokenConfig: ({ directory }) =>
      buildImportProposal(directory, {
        docsUrl: TOKEN_LAYOUT_DOCS_URL,
        selectScript: llmScriptSelector(askSingleShotLLM),
      }),
    writeTokenConfig: ({ directory, yaml, brands }) => ok(writeCorvalenConfig(directory, yaml, brands)),
  });
