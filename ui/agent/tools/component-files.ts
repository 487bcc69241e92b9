/** A component's or a recipe's files as one text, each under the name that the platform gives it. */
import { type ComponentFileNames, componentFileNames } from '../../../common/components/component-file-names.ts';
import type {
  ComponentFiles,
  ComponentTexts,
  RecipeFiles,
  RecipeTexts,
} from '../../../common/components/components.ts';
import type { PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { remember } from './known-files.ts';
import type { ToolServices } from './services.ts';
import type { ToolContext } from './tool.ts';

/** The files in the component's own folder: the spec is all platforms'. */
export const COMPONENT_FILES = ['tsx', 'css', 'stories', 'template', 'schema'] as const;

export function componentTexts({ tsx, css, stories, template, schema }: ComponentFiles): ComponentTexts {
  return { tsx, css, stories, template, schema };
}

export function recipeTexts({ tsx, css, stories, spec }: RecipeFiles): RecipeTexts {
  return { tsx, css, stories, spec };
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
  const { name, template, schema, spec, sharedFiles = [] } = files;
  const names = files.fileNames ?? componentFileNames(conventions, name);
  const sections = [
    ...mainFiles(files, names),
    [template && names.template, template],
    [schema && names.schema, schema],
    [spec && `${name}.spec.yaml`, spec],
  ];
  const texts = sections.flatMap(([file, text]) => (file ? [`=== ${file} ===${text && `\n${text}`}`] : []));
  return [...texts, ...sharedText(sharedFiles)].join('\n\n');
}

/** What the component looks like may come from files that a change of the component must not replace. */
export function sharedText(files: readonly string[]): string[] {
  if (files.length === 0) return [];
  return [
    `These files style or show it too, and may serve others. write_component doesn't write them; change them with patch_file: ${files.join(', ')}`,
  ];
}

export function recipeText(files: RecipeFiles, conventions: PlatformConventions): string {
  const { name, spec } = files;
  const sections = [...mainFiles(files, componentFileNames(conventions, name)), [`${name}.recipe.yaml`, spec]];
  return sections.map(([file, text]) => `=== ${file} ===\n${text}`).join('\n\n');
}

function mainFiles({ tsx, css, stories }: RecipeFiles, names: ComponentFileNames): [string, string][] {
  return [
    [names.source, tsx],
    [names.style, css],
    [names.story, stories],
  ];
}
