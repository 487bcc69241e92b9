import { parse } from 'yaml';
import { filledText } from '../../common/text/filled-text.ts';
import { yamlMistake } from '../../common/text/yaml-mistake.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';

/** A file that describes how a design system looks: exact values in its front matter, how to apply them in its text. */
export interface DesignMdFile {
  fileName: string;
  text: string;
}

export interface NamedValue {
  name: string;
  value: string;
}

export interface ParsedDesignMd {
  name?: string;
  description?: string;
  colors: NamedValue[];
  typography: { name: string; fontFamily?: string; fontSize?: string }[];
  rounded: NamedValue[];
  spacing: NamedValue[];
  /** The names of the components that it says something about. */
  components: string[];
  sections: { heading: string; body: string }[];
  /** What is odd about the file, a sentence each. */
  warnings: string[];
}

/** The longest text that goes into a prompt, and the largest file that the screens accept. */
export const DESIGN_MD_MAX_CHARS = 60_000;

export const FRONT_MATTER_PATTERN = /^\uFEFF?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)?---[ \t]*(?:\r?\n|$)/;

/** Never fails: what can't be read becomes a warning. */
export function parseDesignMd(text: string): ParsedDesignMd {
  const matter = FRONT_MATTER_PATTERN.exec(text);
  const body = matter ? text.slice(matter[0].length) : text;
  const { fields, warning } = readFrontMatter(matter && (matter[1] ?? ''));
  const parsed: ParsedDesignMd = {
    ...(typeof fields.name === 'string' && { name: fields.name }),
    ...(typeof fields.description === 'string' && { description: fields.description }),
    colors: namedValues(fields.colors),
    typography: typographyOf(fields.typography),
    rounded: namedValues(fields.rounded),
    spacing: namedValues(fields.spacing),
    components: Object.keys(fieldsOf(fields.components)),
    sections: sectionsOf(body),
    warnings: warning ? [warning] : [],
  };
  if (matter && parsed.colors.length + parsed.typography.length === 0) {
    parsed.warnings.push('The front matter defines no colors or typography.');
  }
  if (!matter && !body.trim()) parsed.warnings.push('The file is empty.');
  return parsed;
}

function readFrontMatter(yaml: string | null): { fields: Record<string, unknown>; warning?: string } {
  if (yaml === null) {
    return {
      fields: {},
      warning: 'No YAML front matter, so there are no exact token values. The prose is still used.',
    };
  }
  try {
    const fields: unknown = parse(yaml);
    return isRecord(fields) ? { fields } : { fields: {}, warning: 'The front matter is not a YAML map.' };
  } catch (error) {
    return { fields: {}, warning: `The front matter has ${yamlMistake(yaml, error)}` };
  }
}

const valueText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

function namedValues(map: unknown): NamedValue[] {
  return Object.entries(fieldsOf(map)).flatMap(([name, given]) => {
    const value = valueText(given);
    return value === undefined ? [] : [{ name, value }];
  });
}

function typographyOf(map: unknown): ParsedDesignMd['typography'] {
  return Object.entries(fieldsOf(map)).flatMap(([name, style]) => {
    if (typeof style !== 'object' || style === null) return [];
    const { fontFamily, fontSize } = style as Record<string, unknown>;
    const size = valueText(fontSize);
    return [{ name, ...(typeof fontFamily === 'string' && { fontFamily }), ...(size && { fontSize: size }) }];
  });
}

/** Text before the first heading belongs to no section. */
function sectionsOf(body: string): ParsedDesignMd['sections'] {
  const sections: { heading: string; lines: string[] }[] = [];
  for (const line of body.split(/\r?\n/)) {
    const heading = /^##[ \t]+(.*)$/.exec(line)?.[1]?.replace(/[\s#]+$/, '');
    if (heading) sections.push({ heading, lines: [] });
    else sections.at(-1)?.lines.push(line);
  }
  return sections.map(({ heading, lines }) => ({ heading, body: lines.join('\n').trim() }));
}

/** Whether the file tells anything about a look. */
export function hasDesignMdContent({ colors, typography, sections }: ParsedDesignMd): boolean {
  return colors.length + typography.length + sections.length > 0;
}

/** Each family once, in the order in which they are used. */
export function designMdFontFamilies({ typography }: ParsedDesignMd): string[] {
  return [...new Set(typography.flatMap(({ fontFamily }) => filledText(fontFamily) ?? []))];
}

export function isMarkdownFile({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return /\.(md|markdown)$/i.test(name) || type === 'text/markdown';
}

/** What the system is for, in short; undefined when the file doesn't say. */
export function designMdExcerpt(text: string, maxLength = 1500): string | undefined {
  const { description, sections } = parseDesignMd(text);
  const overview = sections.find(({ heading }) => /^(overview|brand\s*&\s*style)$/i.test(heading))?.body;
  const excerpt = [description, overview].filter(Boolean).join('\n\n').trim();
  if (!excerpt) return undefined;
  return excerpt.length > maxLength ? `${excerpt.slice(0, maxLength)}…` : excerpt;
}
