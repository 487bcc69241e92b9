import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { flattenTokens } from '../../../common/tokens/token-tree.ts';
import type { ToolServices } from './services.ts';
import type { ChangedTokens } from './token-writes.ts';

/** Who refers to tokens that are gone: other tokens by their path, components by their custom property. */
export async function usersOf(
  paths: readonly string[],
  { layers, overlays, layout }: ChangedTokens,
  services: ToolServices,
): Promise<string[]> {
  const references = paths.map((path) => `{${path}}`);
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
  const [components, recipes] = await Promise.all([
    services.listComponents().catch(() => []),
    services.listRecipes().catch(() => []),
  ]);
  const using = await Promise.all([
    ...components.map((name) => ifUsed(`the component ${name}`, services.readComponent(name))),
    ...recipes.map((name) => ifUsed(`the recipe ${name}`, services.readRecipe(name))),
  ]);
  return [...tokens, ...using.flat()];

  async function ifUsed(user: string, reading: Promise<object>): Promise<string[]> {
    const files = await reading.catch(() => ({}));
    const used = new Set(
      Object.values(files)
        .join('\n')
        .match(/--[\w\u0080-\uffff-]+/g),
    );
    return names.some((name) => used.has(name)) ? [user] : [];
  }
}
