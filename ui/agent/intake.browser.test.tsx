/*
 * Mounts the intake panel in a real browser and goes through its steps by role and accessible
 * name. `show` renders it with spies as handlers and with a model that throws, so no suggestions
 * or questions come and Next leads straight on to the reason. `update` changes props and keeps the
 * state of the mounted panel, while `startAnew` unmounts it first and so shows what outlives it.
 * The tests on half-typed work depend on that difference.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { pictureFile } from '../kit/foundation/picture-file.ts';
import { project } from '../workspace/project.ts';
import { takeDraft } from '../workspace/request-draft.ts';
import { IntakePanel, type IntakePanelProps } from './intake.tsx';

/** Without a model: every question to it fails at once. */
function show(more: Partial<IntakePanelProps> = {}) {
  const refuse = () => {
    throw new Error('API error 401');
  };
  standInDesktop({ startAgentStream: refuse, figmaAuthStatus: refuse });
  // The spies are made anew for each `show`, so calls don't add up across tests. `readSpec` finds
  // no spec for any artifact. In `panel` the handlers come before the props, so a test can replace
  // one.
  const handlers = { onStart: vi.fn(), onDismiss: vi.fn(), readSpec: async () => null };
  const panel = (props: Partial<IntakePanelProps>) => (
    <div
      data-surface="inverse"
      style={{ display: 'flex', width: 316, height: 564, background: 'var(--color-surface)' }}
    >
      <IntakePanel existingComponents={[]} {...handlers} {...props} />
    </div>
  );
  const { host, render } = mount(panel(more));
  // `more` lies under every update, but an earlier update doesn't: a prop that was only given to
  // the last `update` falls back to its default unless it is given again. That is why the first
  // test repeats `existingComponents` when it adds a recipe.
  const update = (props: Partial<IntakePanelProps>) => render(panel({ ...more, ...props }));
  const startAnew = () => {
    // Without this the next render would reach the same panel and keep its state. Rendering
    // nothing in between makes it mount again.
    render(null);
    update({});
  };
  return { ...handlers, host, update, startAnew };
}

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * A locator looks for its element only when it is used, so it can be made before anything is
 * mounted.
 */
const next = button('Next');

test('what needs components waits for them', async () => {
  const { host, update, onStart } = show();
  await expect.element(button(/^A change.*Nothing built yet$/)).toBeDisabled();
  await expect.element(button(/^A recipe/)).toHaveAttribute('title', 'Build some components first');
  update({ existingComponents: ['Card', 'Button'] });
  await expect.element(button(/^A change.*Update one of your 2 components$/)).toBeEnabled();
  expect(await accessibilityFaults(host)).toEqual([]);
  update({ existingComponents: ['Card', 'Button'], existingRecipes: ['Checkout'] });
  await button(/^A change.*2 components or 1 recipe$/).click();
  // The group label is there only because a recipe exists now. Its next sibling holds the buttons,
  // whose texts run together: `Card, Button` went in and `ButtonCard` comes out, which proves the
  // sorting.
  const group = page.getByText('Components', { exact: true }).element().nextElementSibling;
  expect(group?.textContent).toBe('ButtonCard');
  await button('Checkout').click();
  await button(/^Something else/).click();
  // "Something else" says nothing by itself, so Next waits for a text. "Appearance" is enough
  // without one.
  await expect.element(next).toBeDisabled();
  await button(/^Appearance/).click();
  await next.click();
  await button('Skip').click();
  // The mode is a change here, so the kind `recipe` has to come from the artifact that was picked
  // and not from the mode.
  expect(onStart.mock.lastCall?.at(-1)).toEqual({ name: 'Checkout', kind: 'recipe' });
});

test('a component is described, shown and begun, also without a model', async () => {
  const { onStart, host } = show();
  await button(/^Something new/).click();
  // The keys below go to whatever has the focus, so the field must have it before they are sent.
  await expect.element(page.getByRole('textbox', { name: 'Component name' })).toHaveFocus();
  await userEvent.keyboard('Tooltip');
  await userEvent.type(page.getByRole('textbox', { name: 'Describe this component' }), 'Says what a button does');

  const dropped = new DataTransfer();
  dropped.items.add(new File(['## Overview\nCalm'], 'DESIGN.md'));
  dropped.items.add(await pictureFile('look.png'));
  // The event has to bubble, because React listens at the root of its tree and not on the element
  // itself.
  const drop = (dataTransfer: DataTransfer) =>
    host.querySelector('.intake')?.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true }));
  drop(dropped);
  await expect.element(page.getByRole('img', { name: 'look.png' })).toBeVisible();
  await expect.element(button('Replace DESIGN.md')).toBeVisible();
  // The name passes as Markdown but the content doesn't count as a design. The refusal leaves the
  // earlier DESIGN.md attached, whose "Calm" is expected in the request below.
  const other = new DataTransfer();
  other.items.add(new File(['Hello'], 'notes.md'));
  drop(other);
  await expect.element(page.getByRole('alert')).toHaveTextContent("notes.md doesn't look like a DESIGN.md.");

  await next.click();
  const why = page.getByRole('textbox', { name: 'Why do you want this?' });
  await expect.element(why).toHaveFocus();
  await userEvent.type(why, 'Icons are hard to read');
  await button('Start work').click();
  // The `s` flag lets `.` run across line breaks, so the pattern checks the order of the parts:
  // task, description, image, DESIGN.md, reason. `words` holds only what was typed, without the
  // image or the DESIGN.md.
  expect(onStart).toHaveBeenCalledExactlyOnceWith(
    {
      text: expect.stringMatching(
        /^Create a Tooltip .*\nIn their words: Says what a button does\n\n.* a reference image\..*\nCalm\n.*hard to read/s,
      ),
      words: 'Create a Tooltip component.\n\nSays what a button does\n\nIcons are hard to read',
    },
    'new',
    [{ name: 'look.png', dataUrl: expect.any(String) }],
    { name: 'Tooltip', kind: 'component' },
  );
  // A request that is typed elsewhere instead takes the image along.
  expect(takeDraft().images).toMatchObject([{ name: 'look.png' }]);
});

test('what is half typed waits while something else is in front, and is there again after the next start', async () => {
  project.set({ root: '/northwind' });
  const { update, startAnew } = show({ existingComponents: ['Card'] });
  await button(/^Something new/).click();
  const name = page.getByRole('textbox', { name: 'Component name' });
  await name.fill('Tooltip');
  const change = (component: string) => update({ start: { mode: 'change', component, kind: 'component' } });
  const detail = page.getByRole('textbox', { name: 'What would you like changed?' });
  change('Card');
  await detail.fill('Rounder');
  // `Badge` isn't among the existing components: a `start` is taken as it is given.
  change('Badge');
  await expect.element(detail).toHaveValue('');
  change('Card');
  await expect.element(detail).toHaveValue('Rounder');

  startAnew();
  // No choice is pressed here. Without a `start` the panel resumes, and stands at the name field
  // again by itself.
  await expect.element(name).toHaveValue('Tooltip');
  await next.click();
  // Skipping the reason starts the work too. After that nothing is left to resume, so the next
  // panel begins with the first question and an empty name.
  await button('Skip').click();
  startAnew();
  await button(/^Something new/).click();
  await expect.element(name).toHaveValue('');
});

test('a new round leads from any step to the first question, and keeps what was typed', async () => {
  project.set({ root: '/northwind' });
  const { update } = show({ existingComponents: ['Card'] });
  await button(/^Something new/).click();
  await userEvent.keyboard('Stepper');
  // The panel began with round 0, so 1 is a change and leads back to the first question.
  update({ round: 1 });
  await button(/^Something new/).click();
  await expect.element(page.getByRole('textbox', { name: 'Component name' })).toHaveValue('Stepper');
  await next.click();
  await expect.element(page.getByText('Why do you want this?')).toBeVisible();
  update({ round: 2 });
  await expect.element(page.getByText('What are we working on?')).toBeVisible();
  // The storage outlasts a test, so it is emptied before the next ones mount a panel.
  localStorage.clear();
});

test('one of many components is found by its name', async () => {
  // These are 201 names, far more than the 12 up to which the list has no search field.
  show({ existingComponents: [...Array.from({ length: 200 }, (_, index) => `Part${index}`), 'Tooltip'] });
  await button(/^A change/).click();
  await userEvent.keyboard('toolt');
  // The count is read from the document directly and not through a locator, so it has to be polled
  // until the list has been filtered.
  await expect.poll(() => document.querySelectorAll('.intake__component').length).toBe(1);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('What do you want to change?')).toBeVisible();
  await expect.element(page.getByText('Tooltip')).toBeVisible();
});

test('an artifact that is opened begins with its change, which can be declined', async () => {
  const { onDismiss, update } = show({ existingComponents: ['Card'] });
  update({ start: { mode: 'change', component: 'Card', kind: 'component' } });
  await expect.element(page.getByText('What do you want to change?')).toBeVisible();
  await button('Cancel').click();
  // Cancel only reports. The panel stays on the change until its owner takes `start` away, as the
  // next update does.
  expect(onDismiss).toHaveBeenCalledOnce();
  update({ start: null });
  await expect.element(page.getByText('What are we working on?')).toBeVisible();
});
