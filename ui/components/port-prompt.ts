import type { RenderingSource } from '../../common/components/components.ts';
import { thirdPartyImports } from '../../common/components/outside-packages.ts';

export type PortPromptResult = { ok: true; prompt: string } | { ok: false; error: string };

/** The characters that the main files leave to further ones. */
export const PORT_PROMPT_BUDGET = 300 * 1024;

/** Asks the agent to write a component of another platform on the active one. */
export function buildPortPrompt(source: RenderingSource): PortPromptResult {
  const { name, platform, componentId } = source;
  const spec = source.spec.trim() && source.spec;
  const { tsx, template = '', schema = '', css, stories, files = [] } = source;
  const mainFiles = [
    { label: `Source Component (${platform})`, text: tsx },
    { label: 'Source Template', text: template },
    { label: 'Source Schema', text: schema },
    { label: 'Source CSS', text: css },
    { label: 'Source Stories', text: stories },
  ].filter(({ text }) => text.trim());
  const furtherFiles = files.filter(({ content }) => content.trim());
  if (mainFiles.length === 0 && furtherFiles.length === 0) {
    return {
      ok: false,
      error: `Could not read any source files for "${name}" from the "${platform}" platform. Check that the platform.yml output patterns (output.filePattern / stylePattern / storyPattern / templatePattern / schemaPattern) match the component's files on disk.`,
    };
  }

  let room = Math.max(0, PORT_PROMPT_BUDGET - mainFiles.reduce((sum, { text }) => sum + text.length, 0));
  const included = furtherFiles.filter(({ content }) => {
    if (content.length > room) return false;
    room -= content.length;
    return true;
  });
  const omitted = furtherFiles.filter((file) => !included.includes(file)).map(({ path }) => path);
  const packages = thirdPartyImports([tsx, stories, template, ...furtherFiles.map(({ content }) => content)]);

  const lines = [
    `Port the "${name}" component to this platform.`,
    "Reproduce the same API, variants and visual design, and follow this platform's conventions exactly.",
    'Base the implementation on the source code below. Do not invent behaviour, props or variants that the source lacks.',
    'Platform-specific libraries are fine as implementation details as long as the public contract still matches the spec. Where this platform needs a difference that consumers can see, record it as a deviation in the conformance record `.corvalen.json`, with `section`, `reason`, `impact` and `approved: true`.',
    'Do not call `present_questionnaire`: the spec is already defined.',
    spec &&
      'Do not regenerate the spec. The one below is the source of truth: call `update_spec` with it verbatim, so that it is saved on this platform.',
    componentId &&
      `This is a rendering of an existing component. After writing it, call \`record_component_conformance\` with \`component_id\` set to "${componentId}", so that both platforms are recorded as the same component. Name the component by this platform's conventions: the id links the two, not the name.`,
    packages.length > 0
      ? `\n\nIMPORTANT: The source uses these external packages: ${packages.join(', ')}. Call \`install_dependency\` for each of them before you write the component.\n`
      : '',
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
