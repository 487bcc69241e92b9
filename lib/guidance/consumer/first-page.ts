import { type OfferedComponent, packageExample } from '../../components/package-example.ts';
import type { IndexedPlatform } from './component-index.ts';

/** What a new Vite application of each framework begins with. */
const FILES: Record<string, string> = {
  react: 'src/App.tsx',
  vue: 'src/App.vue',
  svelte: 'src/App.svelte',
  lit: 'src/my-element.ts',
  vanilla: 'src/main.ts',
};

interface FirstPage {
  packageName: string;
  framework: string;
  components: readonly OfferedComponent[];
  /** As an application imports them. */
  stylesheets: readonly string[];
}

/** The paragraphs; none for a package that exports nothing to show. */
export async function firstPageText(
  library: IndexedPlatform,
  { packageName, framework, components, stylesheets }: FirstPage,
): Promise<string[]> {
  const example = await packageExample({ name: packageName, framework, library, components }, stylesheets);
  if (!example) return [];
  if (!example.isWhole) return ['A page begins with these imports:', example.text];
  const file = FILES[framework];
  const place = file ? `, such as \`${file}\` of a new Vite application` : ', beside the stylesheets';
  return [`A first page${place}:`, example.text];
}
