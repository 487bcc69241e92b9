/** What every component of a React library has to look like, for the agent to check what it wrote. */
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

/** Written with "React." or imported by name; without single members, where a component has its own of that name. */
const ELEMENT_ATTRIBUTES =
  /(?:Omit<\s*)?(?:React\.)?\b\w*(?:HTML|SVG|Button|Input|Textarea|Select|Anchor|Form|Label|Table|Fieldset)\w*Attributes/
    .source;
const PROPS_INTERFACE = /export\s+interface\s+\w*Props\b/;
const EXTENDING_INTERFACE = new RegExp(`export\\s+interface\\s+\\w*Props\\s+extends\\s+${ELEMENT_ATTRIBUTES}`);
const EXTENDING_TYPE = new RegExp(`export\\s+type\\s+\\w*Props\\b.*=.*${ELEMENT_ATTRIBUTES}`);
const REST_SPREAD = /\{\s*\.\.\.(?:rest|props|other)\s*\}/;

export function validateComposition(source: string, existingComponents: readonly string[]): string {
  const issues: string[] = [];
  if (!source.includes('forwardRef')) {
    issues.push('Missing forwardRef — components must use React.forwardRef to allow ref forwarding');
  }
  if (!source.includes('displayName')) {
    issues.push('Missing displayName — add ComponentName.displayName = "ComponentName" after the forwardRef call');
  }
  issues.push(...propsIssues(source));
  if (!REST_SPREAD.test(source)) {
    issues.push(
      'Missing rest-props spread — destructure ...rest from props and spread it on the root element: {...rest}',
    );
  }
  if (/\bexport\s+default\b/.test(source)) {
    issues.push('Uses default export — components should use named exports: export const ComponentName = ...');
  }
  return formatIssues('composition ', [...issues, ...rawTagIssues(source, existingComponents)]);
}

function propsIssues(source: string): string[] {
  if (PROPS_INTERFACE.test(source)) {
    return EXTENDING_INTERFACE.test(source)
      ? []
      : [
          'Props interface does not extend React HTML attributes — extend React.HTMLAttributes<HTMLElement> (or a more specific variant like React.ButtonHTMLAttributes<HTMLButtonElement>)',
        ];
  }
  return EXTENDING_TYPE.test(source)
    ? []
    : [
        'No exported Props interface/type found extending HTML attributes — define an exported {ComponentName}Props interface extending React.HTMLAttributes',
      ];
}

function rawTagIssues(source: string, existingComponents: readonly string[]): string[] {
  const existing = existingComponents.map((name) => name.toLowerCase());
  const imported = matches(source, /\bimport\b[^'";{]*\{([^}]*)\}/g).join();
  const defined = matches(source, /\bexport\s+(?:const|function)\s+(\w+)/g);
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
