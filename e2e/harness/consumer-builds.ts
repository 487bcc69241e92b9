/** What else an application that `showInApplication` has made does with the package: it renders on a server, and counts bytes. */
import { execFile } from 'node:child_process';
import { readdir, stat } from 'node:fs/promises';
import { promisify } from 'node:util';
import type { BuiltinPlatformId } from '../../common/platforms/platform-ids.ts';
import { applicationEnvironment } from './consumer-application.ts';
import type { Project } from './project.ts';

const run = promisify(execFile);

const ON_SERVER: Partial<Record<BuiltinPlatformId, string>> = {
  react: `import { createElement } from 'react';
import { renderToString } from 'react-dom/server';
console.log(renderToString(createElement(Sample, { label: 'Save changes' })));`,
  vue: `import { createSSRApp, h } from 'vue';
import { renderToString } from 'vue/server-renderer';
console.log(await renderToString(createSSRApp(() => h(Sample, { label: 'Save changes' }))));`,
  svelte: `import { render } from 'svelte/server';
console.log(render(Sample, { props: { label: 'Save changes' } }).body);`,
};

/** The text of the sample component as a server sends it; null where the framework has no server side. */
export async function renderOnServer(app: Project, id: BuiltinPlatformId, packageName: string): Promise<string | null> {
  const page = ON_SERVER[id];
  if (!page) return null;
  const options = { cwd: app.root, env: { ...applicationEnvironment(), NODE_ENV: 'production' } };
  await app.lay({ 'src/server.ts': `import { Sample } from '${packageName}';\n${page}\n` });
  await run('npx', ['vite', 'build', '--ssr', 'src/server.ts', '--outDir', 'dist-server'], options);
  const { stdout } = await run(process.execPath, ['dist-server/server.js'], options);
  return stdout.replace(/<[^>]*>/g, '').trim();
}

/** The bytes of code that a page loads, by what it imports of the package. */
export async function loadedBytes(app: Project, packageName: string): Promise<{ one: number; all: number }> {
  const measure = async (imported: string) => {
    await app.lay({
      'src/page.ts': `import ${imported} from '${packageName}';\nconsole.log(imported);\n`,
      'index.html': '<script type="module" src="/src/page.ts"></script>',
    });
    const options = { cwd: app.root, env: { ...applicationEnvironment(), NODE_ENV: 'production' } };
    await run('npx', ['vite', 'build', '--outDir', 'dist-page'], options);
    const files = (await readdir(app.at('dist-page/assets'))).filter((name) => name.endsWith('.js'));
    const sizes = await Promise.all(files.map(async (name) => (await stat(app.at(`dist-page/assets/${name}`))).size));
    return sizes.reduce((sum, size) => sum + size, 0);
  };
  return { one: await measure('{ Sample as imported }'), all: await measure('* as imported') };
}
