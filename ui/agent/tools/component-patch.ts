/*
 * Changes a component's files by search and replace, all or nothing: the edits are applied in
 * memory, and one write follows only when each has found its place. The model's input is first
 * flattened to a list of edits, which then run in order over the texts read from the service. The
 * write carries those texts as its base, and when it is turned down, the same edits are applied
 * again to the texts that come back.
 */
import { inLineEndsOf } from '../../../common/text/line-ends.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { COMPONENT_FILES, componentTexts } from './component-files.ts';
import { rememberPatch } from './known-files.ts';
import { refused, tool } from './tool.ts';
import { listOf, oneOf, record, text } from './tool-input.ts';

type FileKey = (typeof COMPONENT_FILES)[number];

export const patchComponent = tool({
  name: 'patch_component',
  doing: 'Changing the component…',
  writes: true,
  description:
    "Apply search-and-replace patches to a component's files. Use it for small, focused edits instead of rewriting whole files with write_component. Each patch names one file and applies one or more replacements in order.",
  input: {
    name: text("The component's name, exactly as its directory in the components folder is spelled."),
    patches: listOf(
      record({
        file: oneOf(COMPONENT_FILES, "Which of the component's files to patch."),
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
  failure: 'Error patching component: ',
  run: async ({ name, patches }, context) => {
    const { services, callbacks } = context;
    // Read before any file is loaded, so a malformed patch throws with nothing touched. Two
    // patches may name the same file: the later one works on what the earlier one left.
    const edits = patches.flatMap(readPatch);
    let files = componentTexts(await services.readComponent(name));
    for (;;) {
      // A copy, because the texts as read are still needed as the base of the write and as the
      // earlier state for rememberPatch.
      const patched = { ...files };
      for (const { file, search, replace } of edits) {
        const text = patched[file];
        // A search with bare line feeds has to match in a file with Windows line ends too. Only
        // the first match is replaced, and the replacement is a function so that "$&" or "$$" in
        // it stays literal.
        const sought = inLineEndsOf(text, search);
        if (!text.includes(sought)) {
          return refused(`Error: search string not found in ${name} ${file} file:\n\n${search}`);
        }
        // The service leaves a file alone that it gets no text for.
        patched[file] = text.replace(sought, () => inLineEndsOf(text, replace)) || '\n';
      }
      const saved = await services.writeComponentFiles({ name, ...patched, base: files });
      if (saved.ok) {
        rememberPatch(context, ['component', name], files, saved.now ?? patched);
        callbacks.onComponentWritten?.(name, patched.tsx, patched.css, patched.stories);
        return `Patched ${patches.length} file(s) in ${name}.`;
      }
      // Somebody was faster. The patches still go into what the files hold now.
      files = saved.now;
    }
  },
});

/** The model may have sent anything. */
function readPatch(patch: unknown): { file: FileKey; search: string; replace: string }[] {
  const { file, operations } = fieldsOf(patch);
  if (!COMPONENT_FILES.includes(file as FileKey)) {
    throw new Error(`"${file}" is none of a component's files. Name one of ${COMPONENT_FILES.join(', ')}.`);
  }
  // A list sent as JSON text has been parsed by now; a string that is still here is refused.
  if (!Array.isArray(operations)) throw new Error(`the patch of "${file}" has no list of operations.`);
  return operations.map((operation) => {
    const { search, replace } = fieldsOf(operation);
    if (typeof search === 'string' && typeof replace === 'string') return { file: file as FileKey, search, replace };
    throw new Error(`an operation on "${file}" lacks its search or its replace text.`);
  });
}
