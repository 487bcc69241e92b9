/*
 * Lays a react library of any size into a project, for benches that need one to sync or switch.
 * The content depends only on the count, so two runs with the same count start from the same
 * files.
 */
import type { Project } from '../e2e/harness/project.ts';

export const COMPONENTS_FOLDER = 'platforms/react/ds-lib/src/components';

/** Components with all that belongs to one, and their specs. Answers their names. */
export async function layLibrary(project: Project, count: number): Promise<string[]> {
  // Counts from zero and keeps that order, so a caller can take the first few names and get the
  // same components each time.
  const names = Array.from({ length: count }, (_, index) => `Component${index}`);
  await project.lay({ 'platforms/platforms.json': { active: 'react', platforms: ['react'] } });
  for (const name of names) {
    const folder = `${COMPONENTS_FOLDER}/${name}`;
    await project.lay({
      [`specs/${name.toLowerCase()}.spec.yaml`]: `name: ${name}\ndescription: ${'A part of the page. '.repeat(100)}\n`,
      [`${folder}/${name}.tsx`]: `export const ${name} = () => <div />;\n${'// A line of source.\n'.repeat(200)}`,
      [`${folder}/${name}.css`]: `.${name} {\n${'  color: red;\n'.repeat(50)}}\n`,
      [`${folder}/${name}.stories.tsx`]: '// A line of a story.\n'.repeat(50),
      [`${folder}/index.ts`]: `export * from './${name}';\n`,
      [`${folder}/.corvalen.json`]: { component: name, specHash: 'sha256:0', deviations: [] },
    });
  }
  return names;
}
