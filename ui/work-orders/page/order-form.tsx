/*
 * Edits the title, status, description and external reference of a work order. The form keeps only
 * what the user has typed and lays it over the values of the current order, so fields nobody
 * touched show new values as the order changes. On submit, the fields that really differ are
 * turned into a patch for `onUpdate`; after a successful save the sent edits are dropped and those
 * fields follow the order again.
 */
import { ExternalLink } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import type { ExternalRef, WorkOrder, WorkOrderPatch } from '../../../common/project/work-orders.ts';
import { Button, Card, Icon, Label, Select, TextArea, TextInput } from '../../kit/kit.ts';
import { WORK_ORDER_STATUSES, workOrderStatusLabel } from './order-texts.ts';

export interface OrderFormProps {
  order: WorkOrder;
  onUpdate: (id: string, patch: WorkOrderPatch) => Promise<unknown>;
}

/**
 * A flat view of the order: `system`, `id` and `url` are the parts of its `externalRef`, so here
 * `id` is the external one and not the order's own.
 */
type Fields = Record<'title' | 'status' | 'description' | 'system' | 'id' | 'url', string>;

/** What isn't being edited follows the order, which changes with every event that is recorded. */
export function OrderForm({ order, onUpdate }: OrderFormProps) {
  // A missing key means the field is untouched. An empty string is an edit like any other, which
  // is how a field gets cleared.
  const [edits, setEdits] = useState<Partial<Fields>>({});
  const [isSaving, setIsSaving] = useState(false);
  const ids = { title: useId(), status: useId(), description: useId(), reference: useId() };
  const stored = fieldsOf(order);
  const fields = { ...stored, ...edits };
  // Compares the trimmed text, so a space typed after `Cards` doesn't count as a change, and
  // neither does typing a value back to what is stored. An empty result disables the save button.
  const changed = (Object.keys(edits) as (keyof Fields)[]).filter((name) => fields[name].trim() !== stored[name]);

  const bind = (name: keyof Fields) => ({
    value: fields[name],
    onChange: (event: { currentTarget: { value: string } }) => {
      // Read before the state update, since React clears `currentTarget` once the handler is done
      // and the updater function may run later than that.
      const { value } = event.currentTarget;
      setEdits((others) => ({ ...others, [name]: value }));
    },
  });
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Enter can submit the form without the button, so the check is made here as well.
    if (isSaving || changed.length === 0) return;
    setIsSaving(true);
    const isSaved = await onUpdate(order.id, patchOf(fields, changed));
    // What was typed while it ran is not saved yet.
    if (isSaved) {
      // `edits` is still the state from the moment of submitting, while `now` is the latest. If
      // `Cards` was sent and the field has since become `Cards 2`, the texts differ and the new
      // one stays as an unsaved edit; equal texts are dropped.
      setEdits((now) =>
        Object.fromEntries(Object.entries(now).filter(([name, text]) => text !== edits[name as never])),
      );
    }
    setIsSaving(false);
  };

  return (
    <Card as="form" surface="inverted" padding="compact" className="work-orders__form" onSubmit={save}>
      <h3 className="work-orders__card-title">Details</h3>
      <div className="work-orders__field">
        <Label size="small" htmlFor={ids.title}>
          Title
        </Label>
        <TextInput id={ids.title} size="small" {...bind('title')} />
      </div>
      <div className="work-orders__field">
        <Label size="small" htmlFor={ids.status}>
          Status
        </Label>
        <Select id={ids.status} size="small" {...bind('status')}>
          {[...new Set([...WORK_ORDER_STATUSES, fields.status])].map((status) => (
            <option key={status} value={status}>
              {workOrderStatusLabel(status)}
            </option>
          ))}
        </Select>
      </div>
      <div className="work-orders__field work-orders__field--wide">
        <Label size="small" htmlFor={ids.description}>
          Description (optional)
        </Label>
        <TextArea
          id={ids.description}
          size="small"
          rows={3}
          placeholder="Short note about what this order is for…"
          {...bind('description')}
        />
      </div>
      <fieldset className="work-orders__field work-orders__field--wide" aria-labelledby={ids.reference}>
        <span id={ids.reference} className="work-orders__legend">
          External reference (e.g. Jira) (optional)
        </span>
        <div className="work-orders__reference">
          <TextInput
            size="small"
            aria-label="External system"
            placeholder="System (Jira, Linear…)"
            {...bind('system')}
          />
          <TextInput size="small" aria-label="External ID" placeholder="ID (PROJ-123)" {...bind('id')} />
          <TextInput size="small" aria-label="External URL" placeholder="https://…" {...bind('url')} />
          {fields.url.trim() && (
            <Button
              variant="secondary"
              size="small"
              leadingIcon={<Icon icon={ExternalLink} size="small" />}
              onClick={() => openAddress(fields.url)}
            >
              Open
            </Button>
          )}
        </div>
      </fieldset>
      <div className="work-orders__field--wide">
        <Button type="submit" size="small" loading={isSaving} disabled={changed.length === 0}>
          Save changes
        </Button>
      </div>
    </Card>
  );
}

/**
 * Missing optional values become empty strings, so the inputs have a string from the start and the
 * comparison with typed text works.
 */
function fieldsOf({
  title,
  status,
  description = '',
  externalRef: { system = '', id = '', url = '' } = {},
}: WorkOrder) {
  return { title, status, description, system, id, url };
}

/** Only what was changed here: others write to the order too. */
function patchOf(fields: Fields, changed: (keyof Fields)[]): WorkOrderPatch {
  const [title, status, description] = [fields.title.trim(), fields.status, fields.description.trim()];
  const { system, id, url } = fields;
  // Empty parts are left out of the reference: `Jira`, ` PROJ-123 ` and an empty URL give just
  // `system: Jira` and `id: PROJ-123`. Clearing all three gives an empty object.
  const parts = Object.entries({ system, id, url }).map(([name, text]) => [name, text.trim()]);
  const externalRef: ExternalRef = Object.fromEntries(parts.filter(([, text]) => text));
  // Spreading `false` adds nothing, so an unchanged field has no key in the patch. The reference
  // goes as a whole: a change to one part sends all its filled parts.
  return {
    ...(changed.includes('title') && { title }),
    ...(changed.includes('status') && { status }),
    ...(changed.includes('description') && { description }),
    ...((['system', 'id', 'url'] as const).some((name) => changed.includes(name)) && { externalRef }),
  };
}

/** People paste addresses without their scheme. */
function openAddress(typed: string): void {
  // Text with any scheme other than http or https gets the prefix too, so it isn't opened under
  // that other scheme.
  const address = /^https?:\/\//i.test(typed.trim()) ? typed.trim() : `https://${typed.trim()}`;
  window.open(address, '_blank', 'noopener,noreferrer');
}
