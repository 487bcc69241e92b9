/** What the component is made of and what it offers to whoever uses it. */
import { Blocks, LayoutPanelTop, Radio, SlidersHorizontal } from 'lucide-react';
import { toDisplayText, toJson } from '../../../../common/specs/value-text.ts';
import { fieldsOf } from '../../../../common/values/records.ts';
import { TableCell } from '../../../kit/kit.ts';
import { Chips, Code, Each, Mark, SpecTable } from '../spec-parts.tsx';
import { type SectionAiEdit, SectionWithAi, SpecSection } from '../spec-section.tsx';
import { entryName, filledList, toText } from '../spec-values.ts';

export interface CompositionSectionProps {
  /**
   * An entry may be a plain string or a record, and one list may mix the two, since each entry is
   * told apart only when its chip is drawn.
   */
  uses: readonly unknown[];
}

/**
 * Each chip shows a label and, where there is one, a note behind a middle dot; the same note is
 * the tooltip. A plain string is its own label, and any other entry is labelled by its `name`.
 */
export function CompositionSection({ uses }: CompositionSectionProps) {
  return (
    <SpecSection icon={Blocks} title="Composition" count={uses.length}>
      <Chips of={uses}>
        {(entry) => {
          const { name, usage, context } = fieldsOf(entry);
          // `usage` wins over `context`, which is read only when `toText` gives null or undefined
          // for `usage`. An entry with the usage "closes it" and the context "footer" therefore
          // shows "closes it".
          const note = toText(usage) ?? toText(context);
          return (
            <span title={note}>
              {typeof entry === 'string' ? entry : toDisplayText(name)}
              {note && <span className="spec-chips__note">{` · ${note}`}</span>}
            </span>
          );
        }}
      </Chips>
    </SpecSection>
  );
}
CompositionSection.displayName = 'CompositionSection';

export interface PropsSectionProps {
  props: readonly unknown[];
  /**
   * Without it the section has neither a button nor a prompt for the agent.
   */
  aiEdit?: SectionAiEdit;
}

/**
 * The four cells must stay in the order of `columns`, as nothing else ties them together.
 * `fieldsOf` goes straight to `map`, which also hands it the index, so a second parameter there
 * would receive that. Only a `required` of exactly true earns the mark. A default is looked for by
 * its key, not its value, so one of false or null still counts as declared; if its display text is
 * empty, its JSON is shown instead.
 */
export function PropsSection({ props, aiEdit }: PropsSectionProps) {
  return (
    <SectionWithAi icon={SlidersHorizontal} title="Props" count={props.length} aiEdit={aiEdit}>
      <SpecTable label="Props" columns={['Name', 'Type', 'Default', 'Description']} rows={props.map(fieldsOf)}>
        {(prop) => (
          <>
            <TableCell>
              <Code>{toDisplayText(prop.name)}</Code> {prop.required === true && <Mark>required</Mark>}
            </TableCell>
            <TableCell>
              <PropType {...prop} />
            </TableCell>
            <TableCell>
              {'default' in prop ? <Code>{toDisplayText(prop.default) || toJson(prop.default)}</Code> : '—'}
            </TableCell>
            <TableCell>{toDisplayText(prop.description) || '—'}</TableCell>
          </>
        )}
      </SpecTable>
    </SectionWithAi>
  );
}
PropsSection.displayName = 'PropsSection';

/**
 * Gets a whole prop spread into its own props and picks two fields. `enum` is a reserved word,
 * hence the other name inside.
 */
function PropType({ type, enum: allowed }: Record<string, unknown>) {
  // A list of allowed values takes the place of the type: with the type "string" and the enum
  // "sm", "lg", the cell shows "sm" and "lg" but not "string". An enum that is no list is passed
  // over and the type is shown.
  if (Array.isArray(allowed)) {
    return (
      <span className="spec-choices">
        <Each of={allowed}>
          {(value) => (
            <>
              <Code>{toDisplayText(value)}</Code>{' '}
            </>
          )}
        </Each>
      </span>
    );
  }
  return toText(type) ? <Code>{toText(type)}</Code> : '—';
}

export interface EventsSectionProps {
  events: readonly unknown[];
  aiEdit?: SectionAiEdit;
}

export function EventsSection({ events, aiEdit }: EventsSectionProps) {
  return (
    <SectionWithAi icon={Radio} title="Events" count={events.length} aiEdit={aiEdit}>
      <ul className="spec-entries">
        <Each of={events.map(fieldsOf)}>
          {({ name, description, payload }) => {
            // A payload of `value: string` becomes one chip that reads "value: string". With no
            // fields the list is left out, so that no empty one is drawn.
            const fields = Object.entries(fieldsOf(payload));
            return (
              <li>
                <Code>{toDisplayText(name)}</Code>
                {toText(description) && ` — ${toDisplayText(description)}`}
                {fields.length > 0 && (
                  <Chips monospace of={fields}>
                    {([field, value]) => `${field}: ${toDisplayText(value)}`}
                  </Chips>
                )}
              </li>
            );
          }}
        </Each>
      </ul>
    </SectionWithAi>
  );
}
EventsSection.displayName = 'EventsSection';

export interface StructureSectionProps {
  regions: readonly unknown[];
  aiEdit?: SectionAiEdit;
}

/**
 * `contains` is drawn one level deep: children appear as chips with their names, and their own
 * slots, descriptions and children are not shown.
 */
export function StructureSection({ regions, aiEdit }: StructureSectionProps) {
  return (
    <SectionWithAi icon={LayoutPanelTop} title="Structure" count={regions.length} aiEdit={aiEdit}>
      <ul className="spec-entries">
        <Each of={regions}>
          {(region, position) => {
            // `slot` counts by truthiness alone: true and a slot's name give the same mark, and
            // the name itself is not shown.
            const { element, slot, description, contains } = fieldsOf(region);
            const children = filledList(contains);
            return (
              <li>
                <Code>{entryName(region, position, 'region')}</Code>
                {toText(element) && <span className="spec-entries__element">{` <${toDisplayText(element)}>`}</span>}
                {Boolean(slot) && (
                  <>
                    {' '}
                    <Mark>slot</Mark>
                  </>
                )}
                {toText(description) && <p className="spec-note">{toDisplayText(description)}</p>}
                {children && (
                  <Chips monospace of={children}>
                    {(child, at) => entryName(child, at, 'region')}
                  </Chips>
                )}
              </li>
            );
          }}
        </Each>
      </ul>
    </SectionWithAi>
  );
}
StructureSection.displayName = 'StructureSection';
