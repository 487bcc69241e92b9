import type { Args, ArgType, CanvasFrameworkAdapter, ComponentType, ComposedStory } from './adapter.ts';
import {
  type CanvasArgType,
  type CanvasComponentInfo,
  type CanvasSlot,
  type CanvasStoryEntry,
  slotChoiceOf,
} from './protocol.ts';

/** A component of the library that can be put into a slot. */
export interface LibraryComponent extends CanvasComponentInfo {
  type: ComponentType;
  /** All that it starts with, also what no message can carry. */
  args: Args;
}

/** Whether a message can carry it: no functions, no markup. */
function cloneable(value: unknown): boolean {
  try {
    structuredClone(value);
    return true;
  } catch {
    return false;
  }
}

type ArgLists = Pick<CanvasStoryEntry, 'args' | 'argTypes' | 'unsupportedArgs' | 'slots'>;

/** A story's args as the studio gets to know them. Those that the project offers no control for are left out. */
export function describeArgs(
  adapter: CanvasFrameworkAdapter,
  { args, argTypes }: ComposedStory,
  nameOf: (type: ComponentType) => string | null,
): ArgLists {
  const lists: ArgLists = { args: {}, argTypes: describeArgTypes(argTypes), unsupportedArgs: [], slots: {} };
  for (const [name, value] of Object.entries(args)) {
    if (isWithoutControl(argTypes[name])) continue;
    const element = adapter.describeElement(value);
    if (element) lists.slots[name] = describeSlot(element.props, nameOf(element.type), element.typeName);
    else if (cloneable(value)) lists.args[name] = value;
    else lists.unsupportedArgs.push(name);
  }
  return lists;
}

function describeSlot(props: Args, component: string | null, typeName: string): CanvasSlot {
  const [plain, fixed] = [true, false].map((isPlain) =>
    Object.entries(props).filter(([, value]) => cloneable(value) === isPlain),
  ) as [[string, unknown][], [string, unknown][]];
  return {
    component,
    label: component ?? typeName,
    props: Object.fromEntries(plain),
    fixedProps: fixed.map(([name]) => name),
  };
}

function describeArgTypes(argTypes: Record<string, ArgType>): Record<string, CanvasArgType> {
  // Functions have none.
  const shown = Object.entries(argTypes).filter(([, type]) => type.control && !isWithoutControl(type));
  return Object.fromEntries(shown.map(([name, type]) => [name, describeArgType(type)]));
}

function describeArgType({ control, options, description, table }: ArgType): CanvasArgType {
  const kind = typeof control === 'string' ? control : (control as { type?: unknown } | undefined)?.type;
  const defaultValue = table?.defaultValue?.summary;
  return {
    ...(typeof kind === 'string' && { control: kind }),
    ...(Array.isArray(options) && cloneable(options) && { options }),
    ...(typeof description === 'string' && description && { description }),
    ...(typeof defaultValue === 'string' && { defaultValue }),
  };
}

function isWithoutControl(type: ArgType | undefined): boolean {
  const control = type?.control as { disable?: boolean } | false | undefined;
  return control === false || control?.disable === true || type?.table?.disable === true;
}

/** What a story is rendered with: its own args and the studio's over them, each option as what it stands for. */
export function resolveArgs(
  adapter: CanvasFrameworkAdapter,
  { args, argTypes }: ComposedStory,
  overrides: Args,
  components: readonly LibraryComponent[],
): Args {
  const all = Object.entries({ ...args, ...overrides }).map(([name, value]) => {
    const choice = slotChoiceOf(value);
    if (!choice) return [name, mapped(value, argTypes[name]?.mapping)];
    const component = components.find((one) => one.name === choice.component);
    return [name, component ? adapter.createElement(component.type, { ...component.args, ...choice.props }) : null];
  });
  return Object.fromEntries(all);
}

function mapped(value: unknown, mapping: ArgType['mapping']): unknown {
  if (!mapping) return value;
  if (Array.isArray(value)) return value.map((one) => mapped(one, mapping));
  return Object.hasOwn(mapping, String(value)) ? mapping[String(value)] : value;
}
