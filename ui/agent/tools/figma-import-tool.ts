/*
 * Brings Figma's variables into the design tokens in one writing tool call. The variables are read
 * first, then a rehearsal against the token files finds out which values of earlier imports have
 * other users. That answer steers the real import, which runs inside changeTokens on the tokens as
 * they are then.
 */
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { importFigmaVariables } from './figma-token-import.ts';
import type { ToolServices } from './services.ts';
import { changeTokens, guardLayer, withWarning } from './token-writes.ts';
import { tool } from './tool.ts';
import { optional, text } from './tool-input.ts';

export const importFigmaTokens = tool({
  name: 'import_figma_tokens',
  doing: 'Importing tokens from Figma…',
  writes: true,
  description:
    'Import Figma variables into the DTCG tokens, into the primitive and semantic layers, so that they become CSS custom properties. Call it after extract_figma_design. Existing tokens with the same value are reused, new ones are created otherwise, and the component layer is left unchanged. Without an address, the file that is open in the connected Corvalen Figma plugin is imported.',
  input: {
    url: optional(
      text(
        'The Figma address of a file, frame or component. Left out, the file open in the connected Figma plugin is used.',
      ),
    ),
    component_name: text('A PascalCase component name, as the context of the import and for its report.'),
  },
  feature: 'token-management',
  failure: 'Error importing Figma tokens: ',
  run: async ({ url }, context) => {
    await guardLayer('primitive', context);
    const variables = await context.services.extractFigmaVariables(url || undefined);
    const isShared = await sharedValues(variables, context.services);
    // The callback returns only the changes, so the report leaves it through this variable.
    let report = '';
    const { warning } = await changeTokens((current, { cssPrefix }) => {
      const imported = importFigmaVariables(variables, current, cssPrefix, isShared);
      report = imported.report;
      return imported.changes;
    }, context);
    return withWarning(report, warning);
  },
});

/** Which values of earlier imports have other users than their variable's name. */
async function sharedValues(variables: FigmaVariableMap, services: ToolServices) {
  const asked = new Map<string, string | undefined>();
  // The callback below answers true each time, since Map.set returns the map. With every candidate
  // refused, the import goes on to the next one, and so all of them get asked about.
  const files = await services.readTokenFiles();
  // A rehearsal: it asks about the values that would change.
  importFigmaVariables(variables, tokenLayersOf(files), '', (path, ownName) => Boolean(asked.set(path, ownName)));
  const shared = new Set<string>();
  for (const [path, ownName] of asked) {
    // A failed search counts as shared, so that a value whose users are unknown isn't overwritten.
    // An empty list of uses means not shared.
    const uses = await services.findTokenUses('primitive', path).catch(() => null);
    // Every brand has the name.
    if (!uses || uses.some((use) => !('path' in use) || use.path !== ownName)) shared.add(path);
  }
  // A path that the rehearsal didn't ask about was never looked up, and counts as shared too.
  return (path: string) => shared.has(path) || !asked.has(path);
}
