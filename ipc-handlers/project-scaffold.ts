import { projectScaffold } from '../common/contract/project-scaffold.ts';
import { TOKEN_LAYOUT_DOCS_URL, validateProjectDirectory } from '../lib/projects/project-directory.ts';
import { buildImportProposal } from '../lib/tokens/discovery/import-proposal.ts';
import { writeCorvalenConfig } from '../lib/tokens/discovery/write-config.ts';
import { serve } from './serve.ts';

export const registerProjectScaffoldHandlers = () =>
  serve(projectScaffold, {
    scaffoldProject: () => {
      throw new Error('Projects can’t be created yet.');
    },
    validateProjectDirectory: ({ directory }) => validateProjectDirectory(directory),
    proposeTokenConfig: ({ directory }) => buildImportProposal(directory, { docsUrl: TOKEN_LAYOUT_DOCS_URL }),
    writeTokenConfig: async ({ directory, yaml, brands }) => ({
      ok: true,
      ...(await writeCorvalenConfig(directory, yaml, brands)),
    }),
  });
