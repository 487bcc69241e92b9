import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { flattenTokens } from '../../../common/tokens/token-tree.ts';
import { componentTexts } from './component-files.ts';
import type { ToolServices } from './services.ts';
import type { ChangedTokens } from './token-writes.ts';

/** Who refers to tokens that are gone: other tokens by their path, components by their custom property. */
export async function usersOf(
  paths: readonly string[],
  { layers, overlays, layout }: ChangedTokens,
  services: ToolServices,
): Promise<string[]> {
  const references = paths.flatMap((path) => [`{${path}}`, `{${path}.value}`]);
  const documents = [
    ...[...layers].map(([id, document]) => ({ id, document })),
    ...Object.entries(overlays).flatMap(([mode, varied]) =>
      Object.entries(varied).map(([id, document]) => ({ id: `${id}, ${mode}`, document })),
    ),
  ];
  const tokens = documents.flatMap(({ id, document }) =>
    flattenTokens(document)
      .filter(({ token }) => references.some((reference) => JSON.stringify(token.$value).includes(reference)))
      .map(({ path }) => `the token ${path} (${id})`),
  );
  const names = paths.map((path) => tokenPathToCssVar(path, layout.cssPrefix));
  const components = await services.listComponents().catch(() => []);
  const using = await Promise.all(
    components.map(async (name) => {
      const files = await services.readComponent(name).catch(() => null);
      const text = files ? Object.values(componentTexts(files)).join('\n') : '';
      const used = new Set(text.match(/--[\w\u0080-\uffff-]+/g));
      return names.some((custom) => used.has(custom)) ? [`the component ${name}`] : [];
    }),
  );
  return [...tokens, ...using.flat()];
}
