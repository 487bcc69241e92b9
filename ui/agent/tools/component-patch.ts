import { inLineEndsOf } from '../../../common/text/line-ends.ts';
import { isRecord } from '../../../common/values/records.ts';
import { componentTexts } from './component-files.ts';
import { knownOf, rememberChange } from './known-files.ts';
import { refused, tool } from './tool.ts';
import { listOf, oneOf, record, text } from './tool-input.ts';

const FILES = ['tsx', 'css', 'stories', 'template', 'schema'] as const;
type FileKey = (typeof FILES)[number];

export const patchComponent = tool({
  name: 'patch_component',
  description:
    "Apply search-and-replace patches to a component's files. Use it for small, focused edits instead of rewriting whole files with write_component. Each patch names one file and applies one or more replacements in order.",
  input: {
    name: text("The component's name, exactly as its directory in the components folder is spelled."),
    patches: listOf(
      record({
        file: oneOf(FILES, "Which of the component's files to patch."),
        operations: listOf(
          record({
            search: text('The exact text to find in the file.'),
            replace: text('The text that replaces it.'),
          }),
          'The replacements, applied in order.',
        ),
      }),
      'The patches, one file each.',
    ),
  },
  edits: ['name', 'componentName'],
  done: { iteration: 'Component patched.' },
  failure: 'Error patching component: ',
  run: async ({ name, patches }, context) => {
    const { services, callbacks } = context;
    const files = await services.readComponent(name);
    const patched = Object.fromEntries(FILES.map((key) => [key, files[key]])) as Record<FileKey, string>;
    for (const { file, search, replace } of patches.flatMap(readPatch)) {
      const text = patched[file];
      const sought = inLineEndsOf(text, search);
      if (!text.includes(sought)) {
        return refused(`Error: search string not found in ${name} ${file} file:\n\n${search}`);
      }
      patched[file] = text.replace(sought, () => inLineEndsOf(text, replace));
    }
    for (const key of FILES) {
      // The service leaves a file alone that it gets no text for.
      if (files[key] && !patched[key]) patched[key] = '\n';
    }
    const { tsx, css, stories, template, schema } = patched;
    await services.writeComponentFiles(name, tsx, css, stories, template || undefined, schema || undefined);
    const thing = ['component', name] as const;
    if (knownOf(context, thing)) {
      rememberChange(context, thing, componentTexts(files), componentTexts(await services.readComponent(name)));
    }
    callbacks.onComponentWritten?.(name, tsx, css, stories);
    return `Patched ${patches.length} file(s) in ${name}.`;
  },
});

/** The model may have sent anything. */
function readPatch(patch: unknown): { file: FileKey; search: string; replace: string }[] {
  const { file, operations } = isRecord(patch) ? patch : {};
  if (!FILES.includes(file as FileKey)) {
    throw new Error(`"${file}" is none of a component's files. Name one of ${FILES.join(', ')}.`);
  }
  if (!Array.isArray(operations)) throw new Error(`the patch of "${file}" has no list of operations.`);
  return operations.map((operation) => {
    const { search, replace } = isRecord(operation) ? operation : {};
    if (typeof search === 'string' && typeof replace === 'string') return { file: file as FileKey, search, replace };
    throw new Error(`an operation on "${file}" lacks its search or its replace text.`);
  });
}
