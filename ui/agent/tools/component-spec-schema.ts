import { SPEC_FORMAT_VERSION } from '../../../common/components/component-spec.ts';

/** The spec format as the agent reads it before it writes a spec. */
export const COMPONENT_SPEC_SCHEMA = `# Component Specification Schema

**Spec format version: ${SPEC_FORMAT_VERSION}.** A spec declares its version in \`specVersion\`; a spec without it is a version 1 spec. The number rises only for breaking changes of the format, never for added fields.

This document defines the canonical format for component specifications.

\`\`\`yaml
specVersion: ${SPEC_FORMAT_VERSION}
name: ComponentName
status: stable # draft | experimental | stable | deprecated
description: What the component does and its main use, in one sentence.
intent: |
  A plain-language paragraph: what the component is for, when to use it, and how it differs from
  the components next to it.
usage:
  do: [...] # situations where this component is the recommended choice
  avoid: [...] # situations where another component is better, and which
decisions:
  - decision: What was chosen
    rationale: Why it was chosen
composition:
  uses: [...]
api:
  props: [...]
  events: [...]
structure:
  regions: [...]
  layout: {...}
behaviour:
  states: [...]
  interactions: [...]
keyboard:
  - key: Enter
    action: What pressing it does
accessibility:
  aria: [...] # roles and attributes of each region
  focus: [...] # where the focus starts, stays and returns to
  announcements: [...] # what a screen reader hears, and when
  reducedMotion: ... # what replaces motion
  contrast: ... # what token choices have to reach
\`\`\`

## Sections

### \`specVersion\` (recommended)

The version of this format, currently ${SPEC_FORMAT_VERSION}. Include it in every new spec. Never invent a higher number: only Corvalen raises it, and only for a breaking change of the format.

### \`name\` (required)

The component's identifier, in PascalCase.

### \`status\` (optional)

The lifecycle stage: \`draft\`, \`experimental\`, \`stable\` or \`deprecated\`. A deprecated spec has an entry in \`decisions\` that names the replacement and why.

### \`description\` (required)

A concise statement of the purpose and the main use.

### \`intent\` (required)

A plain-language paragraph, written as a block literal (\`|\`): what the component is for, when to use it, and how it differs from the adjacent components of the library. Write it for a reader who never saw the conversation that produced it.

### \`usage\` (recommended)

Do and avoid guidance: the checkable form of \`intent\`, by which a consumer chooses between adjacent components.

| Field | Type | Required | Description |
|---|---|---|---|
| \`do\` | string[] | no | Situations where this component is the recommended choice |
| \`avoid\` | array | no | Each entry a string, or an object with \`situation\`, optional \`instead\` (the better component) and optional \`why\` |

### \`decisions\` (recommended)

Every non-obvious choice with its reason: defaults that prevent a mistake, accessibility choices, the shape of the API, composition choices. Each entry has a \`decision\` and a \`rationale\` that still holds a year later. Don't restate what \`api\`, \`behaviour\` or \`keyboard\` already say.

### \`composition\` (optional)

The other components that this one depends on.

#### \`composition.uses\`

| Field | Type | Required | Description |
|---|---|---|---|
| \`name\` | string | yes | PascalCase name of the component depended on |
| \`usage\` | string | no | How this component uses it |
| \`props\` | object | no | Suggested props when using it |
| \`optional\` | boolean | no | When true, a missing dependency is only a warning. Default: false |

### \`api\`

#### \`api.props\`

| Field | Type | Required | Description |
|---|---|---|---|
| \`name\` | string | yes | camelCase property name |
| \`type\` | string | yes | \`string\`, \`number\`, \`boolean\`, \`array\` or \`object\` |
| \`description\` | string | yes | What the prop controls |
| \`format\` | string | no | Hint at the value's format: \`iso8601\`, \`email\`, \`url\`, \`color\` |
| \`enum\` | array | no | Allowed values of a constrained string |
| \`default\` | any | no | Value when the prop is not given |
| \`required\` | boolean | no | The prop must be given. Default: false |
| \`items\` | object | no | Schema of an array's items: \`type\`, and for objects \`properties\`, which maps each field to an object with its \`type\` |

#### \`api.events\`

| Field | Type | Required | Description |
|---|---|---|---|
| \`name\` | string | yes | Event name |
| \`description\` | string | yes | When the event fires |
| \`payload\` | object | no | Shape of the event's detail: each field maps to an object with its \`type\` |

### \`structure\`

#### \`structure.regions\`

Write alternative elements with a bar between them: \`article | a\`.

| Field | Type | Required | Description |
|---|---|---|---|
| \`name\` | string | yes | Region identifier, referred to by \`contains\` and by the \`aria\` entries of \`accessibility\` |
| \`element\` | string | no | Semantic HTML element |
| \`contains\` | string[] | no | Names of the child regions or elements |
| \`slot\` | boolean | no | The region accepts slotted content |

#### \`structure.layout\`

Describes a grid or flex layout, with keys such as \`type\`, \`columns\`, \`gap\`, \`direction\`, \`align\` and \`justify\`; refer to tokens as in \`var(--space-1)\`.

### \`behaviour\`

#### \`behaviour.states\`

The names of the states that the component can be in, such as \`idle\`, \`hovered\`, \`focused\`, \`expanded\` or \`disabled\`.

#### \`behaviour.interactions\`

| Field | Type | Required | Description |
|---|---|---|---|
| \`trigger\` | string | yes | The user's action, in words |
| \`guard\` | string | no | The condition under which the interaction applies, in words |
| \`effect\` | object | yes | What happens: \`state\` (the new state), \`emit\` (the event emitted), \`update\` (each changed value with its new value, in words) |

### \`keyboard\`

The key bindings.

| Field | Type | Required | Description |
|---|---|---|---|
| \`key\` | string | yes | Key or combination, named as in \`Enter\`, \`Space\`, \`ArrowDown\`, \`Home\`, \`End\`, \`PageUp\`, \`Escape\` |
| \`action\` | string | yes | What pressing it does |
| \`context\` | string | no | When the binding applies, such as \`expanded\` |

### \`accessibility\` (recommended for interactive components)

The accessibility contract beyond key bindings. All keys are optional; include only what applies. Renderings on every platform must announce, take focus and expose themselves identically, and this section makes that reproducible.

| Field | Type | Description |
|---|---|---|
| \`aria\` | array | Entries with \`element\` (a region of \`structure.regions\`), optional \`role\`, optional \`attributes\` (a string, or an object from attribute to value) and optional \`rationale\` |
| \`focus\` | string[] | Focus rules: initial focus, trapping, restoration |
| \`announcements\` | array | Entries with \`trigger\`, \`message\` and optional \`politeness\`: \`polite\` (the default) or \`assertive\` |
| \`reducedMotion\` | string | How the component adapts under prefers-reduced-motion |
| \`contrast\` | string | Contrast requirements that constrain token choices |
| \`notes\` | string[] | Whatever the other keys don't hold |

## Recipe Specs

Recipes are compositions that only Storybook shows; the library never exports them. Their specs use a reduced format: \`name\`, \`type: recipe\`, \`exported: false\`, \`description\`, \`intent\`, \`components\`, \`scenarios\` (each \`{ name, description }\`) and \`decisions\`. \`specVersion\` and \`status\` apply to recipes too.
`;
