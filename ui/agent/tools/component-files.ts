/** A component's or a recipe's files as one text, each under the name that the platform gives it. */
import type { ComponentFiles, RecipeFiles } from '../../../common/components/components.ts';
import { conventionText, type PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { remember } from './known-files.ts';
import type { ToolServices } from './services.ts';
import type { ToolContext } from './tool.ts';

const PATTERNS = {
  filePattern: '{ComponentName}.tsx',
  stylePattern: '{ComponentName}.css',
  storyPattern: '{ComponentName}.stories.tsx',
};

/** Those of its own folder: the spec is all platforms'. */
export function componentTexts({ tsx, css, stories, template, schema }: ComponentFiles) {
  return { tsx, css, stories, template, schema };
}

/** The model has seen them all. */
export function rememberComponent(
  context: Pick<ToolContext, 'callbacks'>,
  name: string,
  files: ComponentFiles | null,
): void {
  remember(context, ['component', name], files && componentTexts(files));
  remember(context, ['spec', name], files?.spec);
}

/** Without a readable `platform.yml` nothing is declared. */
export async function readConventions(services: ToolServices): Promise<PlatformConventions> {
  const { yaml } = await services.getPlatformConventions().catch(() => ({ yaml: '' }));
  return readYamlRecord(yaml);
}

export function componentText(files: ComponentFiles, conventions: PlatformConventions): string {
  const { template, schema, spec } = files;
  const sections = [
    ...mainFiles(files, conventions),
    [template && fileName('templatePattern', files.name, conventions), template],
    [schema && fileName('schemaPattern', files.name, conventions), schema],
    [spec && `${files.name}.spec.yaml`, spec],
  ];
  return sections.flatMap(([file, text]) => (file ? [`=== ${file} ===${text && `\n${text}`}`] : [])).join('\n\n');
}

export function recipeText(files: RecipeFiles, conventions: PlatformConventions): string {
  const sections = [...mainFiles(files, conventions), [`${files.name}.recipe.yaml`, files.spec]];
  return sections.map(([file, text]) => `=== ${file} ===\n${text}`).join('\n\n');
}

function mainFiles({ name, tsx, css, stories }: RecipeFiles, conventions: PlatformConventions): [string, string][] {
  return [
    [fileName('filePattern', name, conventions), tsx],
    [fileName('stylePattern', name, conventions), css],
    [fileName('storyPattern', name, conventions), stories],
  ];
}

/** Empty for a file that the platform doesn't declare and that has no usual name. */
function fileName(pattern: string, name: string, conventions: PlatformConventions): string {
  const declared = conventionText(conventions, 'output', pattern) ?? PATTERNS[pattern as keyof typeof PATTERNS] ?? '';
  return declared.replace('{ComponentName}', () => name);
}
