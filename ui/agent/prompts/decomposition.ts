/*
 * Tells the model when to split a component into parts and what form the parts take.
 * decompositionSection gives the general table of requests and their parts, decompositionRules the
 * instructions on folders, files and calls. Both decide by the pattern and by whether a source
 * file of the library holds a single component, so they need the same arguments, or the table
 * could contradict the rules.
 */
import { hasSingleFileComponents, type Library } from './library.ts';

/**
 * The words "(co-located compound)" are also what decompositionSection searches for, brackets
 * included. A row that words it differently would keep its compound form where siblings are
 * wanted.
 */
const ATOMIC_DECOMPOSITION = `## Atomic Decomposition

Most non-trivial components decompose. A single write_component call is right only for a true atom (Button, Badge, Input, an icon wrapper) or for a simple container without repeating internals. A request that matches a row of this table must be decomposed:

| The request implies | Produce |
|---|---|
| navigation, menu, sidebar | Navigation + NavigationItem (siblings) |
| tabs, a tabbed interface | Tabs + Tab + TabPanel (co-located compound) |
| table, data grid | Table + TableRow + TableCell (siblings) |
| breadcrumbs | Breadcrumbs + BreadcrumbItem (siblings) |
| list, menu with items | List + ListItem (siblings), or Menu + MenuItem (siblings) |
| accordion, expandable list | Accordion + AccordionItem + AccordionTrigger + AccordionContent (co-located compound) |
| form with fields | Form + FormField (siblings), reusing the existing Input and Label atoms |
| toolbar, action bar | Toolbar + ToolbarGroup (siblings), reusing the existing Button |
| stepper, wizard | Stepper + Step (siblings) |
| tree, file browser | Tree + TreeItem (siblings) |

Signals in the user's text: "items", "rows", "tabs", "steps", "fields", "options", plural nouns, and anything else that implies repeated children.

## Reuse Before You Build

Before you generate anything, look in list_components_summary for atoms and molecules to import. A Card with a call to action imports the existing Button; an Alert with a dismiss button imports Button; a FormField imports Input and Label. Never re-implement behaviour that the library already has. Declare the components that you reuse in the new component's composition.uses.`;

const SIBLINGS = `**Decomposition pattern for this platform: SEPARATE SIBLINGS (one folder per component).**

- A request that decomposes (Navigation + NavigationItem, Tabs + Tab + TabPanel, Table + TableRow + TableCell, Sidebar + SidebarSection + SidebarItem) must yield one folder per component, with one write_component and one update_spec call for each.
- Never put several components into one source file.
- Each sub-component has its own directory, source, stylesheet, stories and spec.
- State that parent and children share lives in a small exported context module inside the parent's folder, such as SidebarNav/SidebarNavContext.ts, which the siblings import.`;

const COMPOUND = `**Decomposition pattern for this platform: CO-LOCATED COMPOUND (one folder, multiple named exports).**

- One folder, whose component file exports every part by name: Tabs, Tab and TabPanel all come from the file of Tabs.
- The existing Accordion is the reference, where the library has one.
- One write_component call holds all the exports.`;

/**
 * Tabs with Tab and TabPanel takes one write_component and two write_file calls here, where
 * COMPOUND needs a single write_component. The index.ts gives the parts the common place of export
 * that one shared file would have been.
 */
const COMPOUND_OF_SINGLE_FILES = `**Decomposition pattern for this platform: CO-LOCATED COMPOUND (one folder, multiple named exports).**

- A source file holds one component. The parts lie beside the main one, in its folder: Tab and TabPanel beside Tabs.
- Write the main component with write_component first, then each part with write_file, and export the parts by name from the folder's index.ts.`;

const AUTO = `**Decomposition pattern: AUTO.**

Choose for each component:
- Co-located compound, when the children need the parent's context to work. Accordion is the reference, where the library has one.
- Separate siblings, when a child stands alone or may be reused elsewhere, as in Navigation + NavigationItem.
- In doubt, separate siblings.`;

/**
 * Leaves the model no choice, unlike AUTO: parts in one file are impossible here, and siblings are
 * the form that remains without an explicit "compound".
 */
const AUTO_OF_SINGLE_FILES = `**Decomposition pattern: AUTO.**

A source file holds one component, so the parts are separate siblings: one folder, one write_component and one update_spec call for each.`;

export function decompositionRules(pattern: string | undefined, library: Library): string {
  // Settled before the library is asked, because one folder per component works for either kind of
  // source file.
  if (pattern === 'siblings') return SIBLINGS;
  const isSingle = hasSingleFileComponents(library);
  if (pattern === 'compound') return isSingle ? COMPOUND_OF_SINGLE_FILES : COMPOUND;
  // An undefined pattern ends here, and so does any string other than "siblings" and "compound".
  return isSingle ? AUTO_OF_SINGLE_FILES : AUTO;
}

/** Which form the parts take, the platform's pattern says. */
export function decompositionSection(pattern: string | undefined, library: Library): string {
  // Without a pattern, a library whose files may hold several components keeps the compound rows,
  // which fits AUTO. One with single-file components keeps them only for an explicit "compound".
  const isCompound = pattern === 'compound' || (pattern !== 'siblings' && !hasSingleFileComponents(library));
  // Turns "Tabs + Tab + TabPanel (co-located compound)" into "Tabs + Tab + TabPanel (siblings)",
  // and the accordion row likewise.
  return isCompound ? ATOMIC_DECOMPOSITION : ATOMIC_DECOMPOSITION.replaceAll('(co-located compound)', '(siblings)');
}
