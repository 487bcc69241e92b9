/** Whether a new component may bear the name: it becomes a folder, a module path and part of identifiers. */
export function isSafeComponentName(name: string): boolean {
  return /^[A-Za-z][A-Za-z0-9_-]*$/.test(name);
}

/** What the spellings of one name share: DatePicker, datePicker, date-picker and date_picker all give "date", "picker". */
export function nameWords(name: string): string[] {
  return name
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .replace(/([A-Z]+)([A-Z][a-z])/g, '$1 $2')
    .split(/[\s_-]+/)
    .filter(Boolean)
    .map((word) => word.toLowerCase());
}

/** One for all spellings: "date-picker". */
export const componentNameKey = (name: string): string => nameWords(name).join('-');

export function namesMatch(one: string, other: string): boolean {
  return one === other || componentNameKey(one) === componentNameKey(other);
}

/** Its letters and digits: the same for IconButton, icon-button and iconbutton. */
export const compactName = (name: string): string => name.toLowerCase().replace(/[^a-z0-9]/g, '');

/** The places that a pattern leaves for a component's name, as in `{component-name}.css`. */
export const NAME_TOKENS = /\{(?:ComponentName|componentName|component-name|component_name)\}/;

export function renderNameTemplate(pattern: string, name: string): string {
  return pattern.replace(new RegExp(NAME_TOKENS, 'g'), (token) => {
    switch (token) {
      case '{ComponentName}':
        return pascalComponentName(name);
      case '{componentName}':
        return camelName(name);
      case '{component-name}':
        return componentNameKey(name);
      default:
        return nameWords(name).join('_');
    }
  });
}

/** The name as it stands in code. Only a name that no identifier could be is spelled anew. */
export function pascalComponentName(name: string): string {
  return isSeparated(name) ? nameWords(name).map(capitalised).join('') : name;
}

function camelName(name: string): string {
  if (!isSeparated(name)) return name.charAt(0).toLowerCase() + name.slice(1);
  const [first = '', ...others] = nameWords(name);
  return first + others.map(capitalised).join('');
}

function isSeparated(name: string): boolean {
  return /[\s-]/.test(name);
}

function capitalised(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}
