import { listComponents, listRecipes, readComponent, readRecipe } from '../../bridge/components.ts';

/** The components and recipes of the active platform whose source imports this one: they break without it. */
export async function componentImporters(name: string): Promise<string[]> {
  const [components, recipes] = await Promise.all([listComponents(), listRecipes().catch(() => [])]);
  const others = [
    ...components.filter((other) => other !== name).map((other) => ({ other, read: readComponent })),
    ...recipes.map((other) => ({ other, read: readRecipe })),
  ];
  const sources = await Promise.all(others.map(({ other, read }) => read(other).catch(() => null)));
  return others.flatMap(({ other }, index) => (importsComponent(sources[index]?.tsx ?? '', name) ? other : []));
}

/** From the component's folder or from a file of its name. */
export function importsComponent(source: string, name: string): boolean {
  const spelled = name.replace(/[^\w]/g, '\\$&');
  return new RegExp(`\\b(?:from|import)\\s*\\(?\\s*(['"])(?:[^'"]*/)${spelled}(?:/[^'"]*|\\.\\w+)?\\1`).test(source);
}
