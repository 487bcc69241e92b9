/*
 * Turns the source files of one component into a single prompt that asks an agent to rebuild it on
 * another platform. Main files always go in whole, further files fill what is left of a character
 * budget, and the packages they import are split by whether the target framework can use them. The
 * result is either the finished prompt or an error to show, so callers check `ok` before reading
 * `prompt`.
 */
import type { RenderingSource } from '../../common/components/components.ts';
import { thirdPartyImports } from '../../common/components/outside-packages.ts';

export type PortPromptResult = { ok: true; prompt: string } | { ok: false; error: string };

/** The characters that the main files leave to further ones. */
export const PORT_PROMPT_BUDGET = 300 * 1024;

/** Where a platform's own means don't allow what the spec says. Nobody but the designer approves it. */
export const DEVIATION_RULE =
  "Record a deviation only where this platform's framework makes it necessary that consumers see a difference from the spec: add an entry to `deviations` in the component's `.corvalen.json`, with `type`, `section`, `reason`, `impact` and `approved: false`. The designer approves it. What is only missing is no deviation: build it.";

/** Asks the agent to write a component of another platform on the active one, which is built with `framework`. */
export function buildPortPrompt(source: RenderingSource, framework: string): PortPromptResult {
  const { name, platform, componentId } = source;
  // Blank text becomes a falsy empty string, while any other spec keeps its exact whitespace,
  // since the agent is told to save it verbatim.
  const spec = source.spec.trim() && source.spec;
  const { tsx, template = '', stories, files = [] } = source;
  const mainFiles = mainFilesOf(source);
  // Blank files drop out here, before budgeting, so they are never listed as omitted either.
  const furtherFiles = files.filter(({ content }) => content.trim());
  if (mainFiles.length === 0 && furtherFiles.length === 0) {
    return {
      ok: false,
      error: `Could not read any source files for "${name}" from the "${platform}" platform. Check that the platform.yml output patterns (output.filePattern / stylePattern / storyPattern / templatePattern / schemaPattern) match the component's files on disk.`,
    };
  }

  // Counts string length, not bytes, and only the main files: labels, instructions and the spec
  // come on top of the budget. Once the main files use it up, no further file fits.
  let room = Math.max(0, PORT_PROMPT_BUDGET - mainFiles.reduce((sum, { text }) => sum + text.length, 0));
  // The callback changes `room`, so the order of `files` decides who gets in. A file that is too
  // long is skipped without ending the search: with 7,200 left, files of 5,000, 4,000 and 2,000
  // characters give in, out, in, and 200 remain.
  const included = furtherFiles.filter(({ content }) => {
    if (content.length > room) return false;
    room -= content.length;
    return true;
  });
  const omitted = furtherFiles.filter((file) => !included.includes(file)).map(({ path }) => path);
  // Omitted files are scanned too, because the component may still need their packages even though
  // the agent can't see the code.
  const packages = thirdPartyImports([tsx, stories, template, ...furtherFiles.map(({ content }) => content)]);
  // A package without an entry, or with an empty list, counts as bound to no framework and is
  // usable. The parameter `name` hides the component's name inside this function.
  const isUsable = (name: string) => {
    const frameworks = source.packages?.[name] ?? [];
    return frameworks.length === 0 || frameworks.includes(framework);
  };
  const usable = packages.filter(isUsable);
  const foreign = packages.filter((name) => !isUsable(name));

  // Entries are joined by line breaks, so an empty string leaves a blank line, while an empty
  // spread leaves no trace. The spec stands last, so its own ending is the ending of the prompt.
  const lines = [
    `Port the "${name}" component to this platform.`,
    "Reproduce the same API, variants and visual design, and follow this platform's conventions exactly.",
    'Base the implementation on the source code below. Do not invent behaviour, props or variants that the source lacks.',
    `Platform-specific libraries are fine as implementation details as long as the public contract still matches the spec. ${DEVIATION_RULE}`,
    'Do not call `present_questionnaire`: the spec is already defined.',
    spec &&
      'Do not regenerate the spec. The one below is the source of truth: call `update_spec` with it verbatim, so that it is saved on this platform. Where it asks for more than the source has, build that as well.',
    componentId &&
      `This is a rendering of an existing component. After writing it, call \`record_component_conformance\` with \`component_id\` set to "${componentId}", so that both platforms are recorded as the same component. Name the component by this platform's conventions: the id links the two, not the name.`,
    usable.length > 0
      ? `\n\nIMPORTANT: The source uses these external packages: ${usable.join(', ')}. Call \`install_dependency\` for each of them before you write the component.\n`
      : '',
    ...(foreign.length > 0
      ? [
          `The source also uses ${foreign.join(', ')}, made for another framework. Never install these here. Take what this library has in their place, or a counterpart for its own framework.\n`,
        ]
      : []),
    ...mainFiles.flatMap(({ label, text }) => [`=== ${label} ===`, text, '']),
    ...(furtherFiles.length > 0 ? [`=== Additional Source Files (${platform}) ===`] : []),
    ...included.flatMap(({ path, content }) => [`--- ${path} ---`, content, '']),
    ...(omitted.length > 0
      ? [`--- ${omitted.length} file(s) omitted to keep the prompt within size limits: ${omitted.join(', ')} ---`, '']
      : []),
    ...(spec ? ['', '=== Source Spec ===', spec] : ['']),
  ];
  return { ok: true, prompt: lines.join('\n') };
}

/** Those that make the component, as far as they hold something. */
export function mainFilesOf({ platform, tsx, template = '', schema = '', css, stories }: RenderingSource) {
  // The order here is the order in the prompt. The filter trims only to test for content; the text
  // that is kept stays untouched. An empty result doesn't yet mean failure, as buildPortPrompt
  // also looks at the further files.
  return [
    { label: `Source Component (${platform})`, text: tsx },
    { label: 'Source Template', text: template },
    { label: 'Source Schema', text: schema },
    { label: 'Source CSS', text: css },
    { label: 'Source Stories', text: stories },
  ].filter(({ text }) => text.trim());
}
