import { listComponents, readComponent } from '../../bridge/components.ts';

/** The components of the active platform whose source imports this one: they break without it. */
export async function componentImporters(name: string): Promise<string[]> {
  const others = (await listComponents()).filter((other) => other !== name);
  const sources = await Promise.all(others.map((other) => readComponent(other).catch(() => null)));
  return others.filter((_, index) => importsComponent(sources[index]?.tsx ?? '', name));
}

/** From the component's folder or from a file of its name. */
export function importsComponent(source: string, name: string): boolean {
  const spelled = name.replace(/[^\w]/g, '\\$&');
  return new RegExp(`\\b(?:from|import)\\s*\\(?\\s*(['"])(?:[^'"]*/)${spelled}(?:/[^'"]*|\\.\\w+)?\\1`).test(source);
}
