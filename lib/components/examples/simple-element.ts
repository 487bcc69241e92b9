/** A component as a page writes it that knows no more than its spec. */
import { namesMatch, nameWords } from '../../../common/components/component-names.ts';
import type { SpecProp } from '../../../common/components/component-spec.ts';
import { namedEntries } from '../../../common/specs/named-entries.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';

export interface OfferedComponent {
  name: string;
  /** Under which the package exports it, with its parts. */
  exports: readonly string[];
  /** Null without one: then nobody knows what the component can't do without. */
  spec: Record<string, unknown> | null;
}

export interface SimpleElement {
  /** As the package exports it; null for an element that comes by itself. */
  name: string | null;
  element: string;
  /** It has words in it. */
  isFilled: boolean;
}

/** What stands in those that everybody knows, the best known last. */
export const WELL_KNOWN: Readonly<Record<string, string>> = { Badge: 'New', Button: 'Save changes' };

/** Of an optional text that a component has nothing to show without. */
const CAPTIONS = ['label', 'text', 'title'];

/** Null for a component that needs more than texts, numbers, switches and choices, or may need it. */
export function simpleElement(
  framework: string,
  { name, exports, spec }: OfferedComponent,
  source: string,
): SimpleElement | null {
  const exported = exports.find((one) => namesMatch(one, name)) ?? null;
  const tag = framework === 'lit' ? tagIn(source) : exported;
  if (!spec || !tag) return null;
  const props = propsOf(spec);
  const required = props.filter((prop) => prop.required === true);
  if (!required.every((prop) => valueFor(prop) !== null)) return null;

  const isPlainText = (prop: Partial<SpecProp>) => typeof valueFor(prop) === 'string' && !Array.isArray(prop.enum);
  const takesContents = required.length === 0 && hasSlot(framework, spec, source);
  const caption = props.find((prop) => CAPTIONS.includes(prop.name) && isPlainText(prop));
  const given = required.some(isPlainText) || takesContents || !caption ? required : [...required, caption];
  const contents = takesContents ? (WELL_KNOWN[name] ?? inWords(name)) : '';
  const attributes = given.map((prop) => ` ${attributeOf(framework, prop.name, valueFor(prop))}`).join('');
  const isClosed = contents === '' && framework !== 'lit';
  return {
    name: framework === 'lit' ? null : exported,
    element: isClosed ? `<${tag}${attributes} />` : `<${tag}${attributes}>${contents}</${tag}>`,
    isFilled: contents !== '' || given.some(isPlainText),
  };
}

type NamedProp = Partial<SpecProp> & Pick<SpecProp, 'name'>;

const propsOf = (spec: Record<string, unknown>) =>
  namedEntries(fieldsOf(spec.api).props).filter(
    (prop): prop is NamedProp => isRecord(prop) && typeof prop.name === 'string',
  );

/** Null where no plain value will do: a text with a format is a date, an address or an element. */
function valueFor({ name = '', type, format, enum: choices }: Partial<SpecProp>): string | number | boolean | null {
  // As people write "label?" for one that can be left out.
  if (!/^[A-Za-z][\w-]*$/.test(name)) return null;
  const choice = Array.isArray(choices) ? choices.find(Boolean) : undefined;
  if (['string', 'number', 'boolean'].includes(typeof choice)) return choice as string | number | boolean;
  if (type === 'string') return format ? null : inWords(name);
  return type === 'number' ? 1 : type === 'boolean' ? true : null;
}

function attributeOf(framework: string, name: string, value: string | number | boolean | null): string {
  if (value === true) return name;
  if (typeof value === 'string') return `${name}="${value.replaceAll('"', '&quot;')}"`;
  if (framework === 'lit') return `${name}="${value}"`;
  return framework === 'vue' ? `:${name}="${value}"` : `${name}={${value}}`;
}

function inWords(name: string): string {
  const words = nameWords(name).join(' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** Whether what stands between its tags shows. */
function hasSlot(framework: string, spec: Record<string, unknown>, source: string): boolean {
  if (framework === 'svelte' && /\bchildren\b/.test(source)) return true;
  if (framework !== 'react') return /<slot(?![^>]*\bname\s*=)/.test(source);
  const { regions } = fieldsOf(spec.structure);
  // A region may also be filled by a property. An element without contents of its own takes those of its properties.
  const takesChildren = /\bchildren\b|\{\s*\.\.\.\w+\s*\}[^<]*\/>/.test(source);
  return takesChildren && Array.isArray(regions) && regions.some((region) => fieldsOf(region).slot === true);
}

const tagIn = (source: string) =>
  /@customElement\(\s*['"]([\w-]+)|customElements\.define\(\s*['"]([\w-]+)/.exec(source)?.slice(1).join('') ?? null;
