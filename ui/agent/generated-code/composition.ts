/** What every component of a React library has to look like, for the agent to check what it wrote. */
import { conventionValue, type PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import { includesReact18, newerThanReact18 } from '../../../common/platforms/react-versions.ts';
import { formatIssues, matches } from './findings.ts';

/** Raw tags, as they begin in a source, and the components that stand in for them. */
export const RAW_TAG_COMPONENTS: Readonly<Record<string, readonly string[]>> = {
  '<button': ['Button'],
  '<a ': ['Button', 'Link'],
  '<a>': ['Button', 'Link'],
  '<input': ['Input', 'TextField', 'TextInput', 'Checkbox', 'Radio', 'Switch', 'Toggle'],
  '<select': ['Select', 'Dropdown'],
  '<textarea': ['Textarea', 'TextArea'],
  '<h1': ['Heading'],
  '<h2': ['Heading'],
  '<h3': ['Heading'],
  '<h4': ['Heading'],
  '<h5': ['Heading'],
  '<h6': ['Heading'],
  '<table': ['Table', 'DataTable'],
  '<dialog': ['Modal', 'Dialog'],
  '<img': ['Image', 'Avatar'],
};

/**
 * What brings the attributes of an element along: React's types for them, whoever they are imported from, and the props
 * of another component, which has its own.
 */
const ATTRIBUTES =
  /\b(?:\w*(?:HTML|SVG|Button|Input|Textarea|Select|Anchor|Form|Label|Table|Fieldset)\w*Attributes|ComponentProps\w*<|IntrinsicElements\[|\w+Props)\b/;
/** As React 19 hands it on: a property like any other. */
const REF_PROPERTY = /\bref\??\s*:|\{[^{}]*\bref\b[^{}]*\}\s*[:)]/;

/** Whatever the platform's conventions do without isn't asked for. */
export function validateComposition(
  source: string,
  existingComponents: readonly string[],
  conventions: PlatformConventions = {},
): string {
  const declared = (key: string) => conventionValue(conventions, 'componentPattern', key);
  const issues: string[] = [];
  const isWrapped = source.includes('forwardRef');
  const isFor18 = includesReact18(conventions);
  const takesRef = isWrapped || (!isFor18 && REF_PROPERTY.test(source));
  if (declared('forwardRef') !== false && !takesRef) {
    issues.push('Missing forwardRef — components must use React.forwardRef to allow ref forwarding');
  }
  // A function that isn't wrapped is shown by its own name.
  if (declared('displayName') !== false && !source.includes('displayName') && (isWrapped || !takesRef)) {
    issues.push('Missing displayName — add ComponentName.displayName = "ComponentName" after the forwardRef call');
  }
  issues.push(...propsIssues(source));
  if (!spreadsRest(source)) {
    issues.push(
      'Missing rest-props spread — destructure ...rest from props and spread it on the root element: {...rest}',
    );
  }
  if (declared('exportStyle') !== 'default' && /\bexport\s+default\b/.test(source)) {
    issues.push('Uses default export — components should use named exports: export const ComponentName = ...');
  }
  for (const name of isFor18 ? newerThanReact18(source) : []) {
    issues.push(`Uses "${name}" of React 19 — applications on React 18 could not even load the library`);
  }
  return formatIssues('composition ', [...issues, ...rawTagIssues(source, existingComponents)]);
}

function spreadsRest(source: string): boolean {
  const rests = ['rest', 'props', 'other', ...matches(source, /\.\.\.(\w+)\s*,?\s*\}\s*[:=)]/g)];
  return matches(source, /\{\s*\.\.\.(\w+)\s*\}/g).some((name) => rests.includes(name));
}

function propsIssues(source: string): string[] {
  const props = exportedProps(source);
  if (props.some(({ bases }) => ATTRIBUTES.test(bases))) return [];
  return props.some(({ kind }) => kind === 'interface')
    ? [
        'Props interface does not extend React HTML attributes — extend React.HTMLAttributes<HTMLElement> (or a more specific variant like React.ButtonHTMLAttributes<HTMLButtonElement>)',
      ]
    : [
        'No exported Props interface/type found extending HTML attributes — define an exported {ComponentName}Props interface extending React.HTMLAttributes',
      ];
}

/** Exported where they are declared, or in a list. */
function exportedProps(source: string): { kind: string; bases: string }[] {
  const listed = matches(source, /\bexport\s+(?:type\s+)?\{([^}]*)\}/g).join();
  const declared = source.matchAll(
    /(\bexport\s+)?\b(?:(interface)\s+(\w*Props)\b([^{]*)|(type)\s+(\w*Props)\b([\s\S]*?)(?:;|\n\s*\n|\n(?=\w)|$))/g,
  );
  return [...declared].flatMap(
    ([, isExported, isInterface, interfaceName, heads = '', , typeName, definition = '']) => {
      const name = interfaceName ?? typeName ?? '';
      if (!isExported && !new RegExp(`\\b${name}\\b`).test(listed)) return [];
      return [{ kind: isInterface ?? 'type', bases: heads + definition }];
    },
  );
}

function rawTagIssues(source: string, existingComponents: readonly string[]): string[] {
  const existing = existingComponents.map((name) => name.toLowerCase());
  const imported = matches(source, /\bimport\b([^'";]*)\bfrom\b/g).join();
  const defined = matches(source, /\bexport\s+(?:default\s+)?(?:const|function)\s+(\w+)/g);
  const isNamedIn = (text: string, name: string) => new RegExp(`\\b${name}\\b`).test(text);

  return Object.entries(RAW_TAG_COMPONENTS).flatMap(([tag, components]) => {
    const substitutes = components.filter((name) => existing.includes(name.toLowerCase()));
    if (!hasPlain(source, tag) || substitutes.some((name) => isNamedIn(imported, name))) return [];
    // The input of a Checkbox is what makes it one: neither a Checkbox nor a Radio can stand in for it.
    if (substitutes.length === 0 || components.some((name) => defined.includes(name))) return [];
    return `Raw HTML "${tag}" found — consider using the existing ${substitutes.join(' or ')} component instead. Import from '../{Name}/{Name}'.`;
  });
}

/** A button that opens something is its component's own part, and looks like it. */
function hasPlain(source: string, tag: string): boolean {
  const uses = source.split(tag).slice(1);
  return uses.some((use) => tag !== '<button' || !/\baria-expanded=/.test(use.split('</button')[0] ?? ''));
}
