import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { parse } from 'yaml';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import '../../shell/theme.css';
import { saveAgain, saveSpec, useUnsavedSpec } from '../spec-saving.ts';
import type { SpecViewProps } from '../spec-view.tsx';
import { SpecView } from '../spec-view.tsx';

/**
 * Short and long forms are mixed on purpose: a decision as a bare string, components as a name and
 * as a mapping, a region and a state without a name, a single announcement instead of a list.
 * `SECTIONS` spells out how each part reads on the page, so a change here usually needs one there.
 */
const TABS = `name: Tabs
status: beta
description: Switches views.
usage: { do: [peer views], avoid: [{ situation: steps, instead: Stepper, why: order }] }
decisions: [One row]
composition: { uses: [Icon, { name: Badge, usage: counts }] }
api:
  props:
    - { name: size, enum: [s, m], default: false, required: true }
    - plain
  events: [{ name: change, description: Chosen, payload: { value: { type: string } } }]
structure: { regions: [list, { name: tab, element: button, slot: true, contains: [label, {}] }] }
behavior: { states: [idle, {}], interactions: [{ trigger: click, guard: enabled, effect: { emit: change } }] }
keyboard: [{ key: Home, action: first }]
accessibility: { aria: { element: tab, role: tab }, focus: one stop, announcements: Saved, contrast: 3 }
tokens: { gap: 1 }
`;

let texts: string[];
let requests: string[];

/** Keeps the text of the session and saves it, as the studio does. */
function Studio({ initial, ...rest }: { initial: string } & Partial<SpecViewProps>) {
  // `initial` is read at the first render only. Rendering `Studio` again with other props
  // therefore keeps the edited text, which the test about the agent taking the spec relies on.
  const [spec, setSpec] = useState(initial);
  // `before` is the text that the edit started from. The save isn't awaited: its outcome comes
  // back to the view through `useUnsavedSpec`.
  const change = (text: string, before: string) => {
    texts.push(text);
    setSpec(text);
    void saveSpec('Tabs', text, before);
  };
  return (
    <div style={{ display: 'flex', height: 800 }}>
      <SpecView
        spec={spec}
        hasComponent
        componentName="Tabs"
        onSpecChange={change}
        onAiEdit={(request) => requests.push(request)}
        unsaved={useUnsavedSpec('Tabs')}
        onSaveAgain={() => saveAgain('Tabs')}
        {...rest}
      />
    </div>
  );
}

// The function returned at the end is run by vitest after each test. Saving succeeds by default; a
// test that needs another outcome calls `standInDesktop` again.
beforeEach(() => {
  texts = [];
  requests = [];
  document.documentElement.dataset.surface = 'inverse';
  standInDesktop({ writeSpec: () => ({ ok: true }) });
  return () => {
    delete document.documentElement.dataset.surface;
  };
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * The match must be exact, since `decision 1` is also part of `rationale for decision 1`.
 */
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
/**
 * `textContent` joins the texts of neighbouring elements without a blank, which is why the
 * expected strings run together.
 */
const section = (title: string) =>
  page.getByRole('heading', { name: title, exact: true }).element().closest('section')?.textContent;

test('the keyboard edits a text where it stands, and comes back to it', async () => {
  mount(<Studio initial={TABS} />);
  // Focus is set directly, without a click, so that Enter alone has to open the field.
  (button('Edit rationale for decision 1').element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}People lose the tab they knew.{Control>}{Enter}{/Control}');
  // `One row` was a bare string in the source. With a rationale it has to become a mapping that
  // holds both.
  expect(texts.map((text) => parse(text).decisions)).toEqual([
    [{ decision: 'One row', rationale: 'People lose the tab they knew.' }],
  ]);
  await expect.element(button('Edit rationale for decision 1')).toHaveFocus();

  // Escape drops the typed words. Saving a field whose text is unchanged then reports nothing
  // either, so the count stays at the one edit from before.
  await userEvent.keyboard('{Enter} Not this.{Escape}');
  await expect.element(button('Edit rationale for decision 1')).toHaveFocus();
  await userEvent.keyboard('{Enter}{Control>}{Enter}{/Control}');
  expect(texts.length).toBe(1);
});

test('a click edits at its place, leaving the field saves', async () => {
  mount(<Studio initial={TABS} />);
  // The position is near the left edge of the text, so the caret lands before the first letter and
  // `It ` ends up in front of `Switches`.
  await userEvent.click(page.getByText('Switches views.'), { position: { x: 9, y: 14 } });
  await userEvent.keyboard('It ');
  // A click inside the open field is not a way out of it, so nothing may be reported yet.
  await userEvent.click(field('description'));
  expect(texts).toEqual([]);
  // One click does two things: it takes the focus from the field, which saves, and it switches to
  // the YAML, which must already hold the new text.
  await userEvent.click(page.getByRole('tab', { name: 'YAML' }));
  // Only the first 50 characters are compared: 11 for the name line, 13 for the status line and 26
  // of the description, up to `It Switches v`. How the rest is laid out is not checked here.
  expect(texts).toEqual(
    [TABS.replace('Switches', 'It Switches')].map((text) => expect.stringContaining(text.slice(0, 50))),
  );
  await expect.element(page.getByText('description: It Switches views.')).toBeVisible();
});

test('an edit that didn’t reach the file says so until it has', async () => {
  // The write is rejected, yet the edit has to stay on the page, with the reason beside the text
  // as well as in the alert.
  standInDesktop({ writeSpec: () => Promise.reject(new Error('No space is left on the disk.')) });
  mount(<Studio initial={TABS} />);
  await userEvent.click(button('Edit description'));
  await userEvent.keyboard(' More.{Control>}{Enter}{/Control}');
  await expect.element(page.getByRole('alert')).toMatchTextContent('No space is left on the disk.');
  await expect.element(page.getByText('Unsaved', { exact: true })).toBeVisible();
  await expect.element(page.getByText('Switches views. More.')).toBeVisible();
  await expect.element(page.getByText('Not saved. No space is left on the disk.')).toBeVisible();

  // Now the file has moved on: its first decision reads `Two rows`. The answer brings that text
  // along as `now`, and the marks below quote from it.
  const newer = TABS.replace('One row', 'Two rows');
  standInDesktop({ writeSpec: () => ({ ok: false, clashes: ['The decision was changed too.'], now: newer }) });
  await userEvent.click(button('Edit decision 1'));
  await userEvent.keyboard(' at most{Control>}{Enter}{/Control}');
  const sayTheirs = page.getByText(/^Not saved\. In the file it says: /);
  // Both edits are still unsaved, the description from the failed write and the decision from the
  // clash, so each shows its own text from the file.
  await expect
    .poll(() => sayTheirs.elements().map((element) => element.textContent))
    .toEqual(['Not saved. In the file it says: "Switches views."', 'Not saved. In the file it says: "Two rows"']);

  // From here on the write is accepted, so saving again has to clear the alert, the marks beside
  // the texts and the badge.
  standInDesktop({ writeSpec: () => ({ ok: true }) });
  await userEvent.click(button('Save mine instead'));
  await expect.poll(() => page.getByRole('alert').query()).toBeNull();
  expect(page.getByText(/^Not saved/).query()).toBeNull();
  expect(page.getByText('Unsaved', { exact: true }).query()).toBeNull();
});

// The view is mounted without `Studio`, so the test alone decides which text it gets and when.
// Each recorded edit keeps the text it was based on.
test('a text stays under the hands of whoever types, and only what they changed is saved', async () => {
  const edits: [text: string, before: string][] = [];
  const view = (spec: string, more = {}) => (
    <SpecView spec={spec} hasComponent onSpecChange={(...edit) => edits.push(edit)} {...more} />
  );
  // The newer text changes the description and puts a decision in front of `One row`, so `decision
  // 1` now means another one. An edit applied by position to this text would overwrite `Never
  // nested`.
  const newer = TABS.replace('Switches views.', 'Swaps views.').replace('[One row]', '[Never nested, One row]');
  const { render } = mount(view(TABS));
  // The field is opened but nothing is typed. Leaving it must show the newer description and must
  // not report the old one as an edit.
  await userEvent.click(button('Edit description'));
  render(view(newer));
  await userEvent.click(page.getByRole('heading', { name: 'Tabs' }));
  await expect.element(page.getByText('Swaps views.')).toBeVisible();
  expect(edits).toEqual([]);

  render(view(TABS));
  await userEvent.click(button('Edit decision 1'));
  await userEvent.keyboard(' of tabs');
  // The newer text arrives in the middle of typing. The field keeps the typed words, and the edit
  // is reported against `TABS`, the text it began with, not against the newer one.
  render(view(newer));
  await expect.element(field('decision 1')).toHaveValue('One row of tabs');
  await userEvent.click(page.getByRole('heading', { name: 'Tabs' }));
  expect(edits.map(([text, before]) => [parse(text).decisions, before])).toEqual([[['One row of tabs'], TABS]]);
  await expect.element(page.getByText('Never nested')).toBeVisible();
});

// Each row gives a way to leave a field without the user confirming it; `render` replaces what is
// mounted. In the last row `Studio` stays and only loses the permission to edit.
test.for<[string, (render: (element: React.ReactNode) => void) => void]>([
  ['the window closes', () => window.dispatchEvent(new Event('pagehide'))],
  ['another page takes the place', (render) => render(<p />)],
  ['the agent takes the spec', (render) => render(<Studio initial={TABS} editingDisabled />)],
])('what is half typed is saved when %s', async ([, leave]) => {
  const { render } = mount(<Studio initial={TABS} />);
  await userEvent.click(button('Edit description'));
  await userEvent.keyboard(' More.');
  leave(render);
  await expect.poll(() => texts.map((text) => parse(text).description)).toEqual(['Switches views. More.']);
});

test('one section at a time asks the agent', async () => {
  mount(<Studio initial={TABS} />);
  // The button is looked up by its place, as the first one in the section, because every section
  // calls it the same.
  const askIn = (title: string) =>
    page.elementLocator(
      page.getByRole('heading', { name: title }).element().closest('section')?.querySelector('button') as Element,
    );
  await userEvent.click(askIn('Props'));
  await expect.element(field('Props')).toHaveFocus();
  // Opening the request field of one section has to close that of the other.
  await userEvent.click(askIn('Keyboard'));
  expect(field('Props').query()).toBeNull();
  // A request of blanks is not sent and leaves the field open, so the next keys go on in it. The
  // blanks around `add End` are gone from the request.
  await userEvent.keyboard(' {Control>}{Enter}{/Control}');
  expect(requests).toEqual([]);
  await userEvent.keyboard('add End {Control>}{Enter}{/Control}');
  expect(requests).toEqual(['Update the Keyboard section of the Tabs spec: add End']);
  await expect.element(askIn('Keyboard')).toHaveFocus();
});

test('each part of a spec finds its place, in whatever form it was written', () => {
  mount(<Studio initial={TABS} />);
  // All sections are compared in one object, so a failure shows every difference at once.
  // `SECTIONS` is declared further down, which works because the test body runs after the module
  // has been evaluated.
  expect(Object.fromEntries(SECTIONS.map(([title]) => [title, section(title)]))).toEqual(Object.fromEntries(SECTIONS));
});

/**
 * Each text starts with the title, followed by the number of entries where the section shows one:
 * `Composition2IconBadge · counts` is the title, 2, `Icon` and `Badge · counts`. `region-1` and
 * `state-1` are the nameless entries, counted from 0.
 */
const SECTIONS = [
  ['Usage', 'UsageDopeer viewsAvoidsteps — use Stepper insteadorder'],
  ['Composition', 'Composition2IconBadge · counts'],
  ['Props', 'Props2Edit with AINameTypeDefaultDescriptionsize requireds m false— ———'],
  ['Events', 'Events1Edit with AIchange — Chosenvalue: {"type":"string"}'],
  ['Structure', 'Structure2Edit with AIlisttab <button> slotlabelregion-1'],
  ['Behaviour', 'BehaviourEdit with AIStatesidlestate-1Interactionsclick · when enabled → emit: change'],
  ['Keyboard', 'Keyboard1Edit with AIKeyActionHomefirst'],
  ['Accessibility', 'AccessibilityARIAtab role="tab"Focusone stopAnnouncementsSavedContrast: 3'],
  ['tokens', 'tokens{\n  "gap": 1\n}'],
] as const;

// Each row has the YAML, the props that differ and the text that must be visible. For the recipe,
// undefined overrides the callback that `Studio` passes, and `Read-only` must win although
// `editingDisabled` is set too.
test.for<[string, string, Partial<SpecViewProps>, string]>([
  ['a full spec', TABS, {}, 'Editable'],
  ['a spec while the agent writes', TABS, { editingDisabled: true }, 'Locked while generating'],
  ['a recipe', TABS, { onSpecChange: undefined, editingDisabled: true }, 'Read-only'],
  ['a spec that won’t sync', `since: 2024-01-31\n${TABS}`, {}, "This spec won't sync until its YAML is fixed"],
  ['a text that is no YAML', 'name: [', {}, "Couldn't parse this spec as YAML"],
  ['a list', '- a', {}, 'Spec is not a YAML object.'],
  ['no spec', ' ', {}, 'No spec yet'],
])('%s is accessible and says what it is', async ([, initial, props, sign]) => {
  const { host } = mount(<Studio initial={initial} {...props} />);
  await expect.element(page.getByText(sign, { exact: true })).toBeVisible();
  expect(await accessibilityFaults(host)).toEqual([]);
  // A spec that won't sync can still be edited. The check works both ways: the edit buttons must
  // be there in these two cases and absent in the others.
  const canEdit = ['Editable', "This spec won't sync until its YAML is fixed"].includes(sign);
  expect(page.getByRole('button', { name: /^Edit (description|decision)/ }).elements().length > 0).toBe(canEdit);
});

test('what is written as a mapping of names is shown, and a size beside the scale is named', async () => {
  // Props, events and states are mappings here, so the names come from the keys, even for `open`,
  // which has no value. Of the sizes `sm` and `huge`, only `huge` is outside the scale and may be
  // named.
  const api = '{ props: { size: { enum: [sm, huge] } }, events: { change: Chosen } }';
  mount(<Studio initial={`name: Tabs\napi: ${api}\nbehaviour: { states: { open: } }\n`} sizeScale={['sm', 'lg']} />);
  await expect.element(page.getByText(/^Beside the size scale .*, size offers huge\.$/)).toBeVisible();
  expect(['Props', 'Events', 'Behaviour'].map(section)).toEqual([
    expect.stringContaining('huge'),
    expect.stringContaining('Chosen'),
    expect.stringContaining('open'),
  ]);
});
