/*
 * Drives the modal in a real browser through its dismissals, its hold on focus and scrolling, and
 * dialogs that overlap. Several tests mount `Page`, open its dialog with `open()`, then compare
 * what the `asked` spy heard with whether the native dialog is still open. Cases that need other
 * wiring, such as two dialogs or a text field as the opener, bring their own small component. The
 * tests share one document, so anything set on the body has to be undone.
 */
import { useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { accessibilityFaults } from '../foundation/accessibility-faults.ts';
import { mount } from '../foundation/mount.ts';
import { Button, Modal, ModalDialog, type ModalProps, Select, TextInput } from '../kit.ts';

/**
 * Finds the first dialog in document order, so it suits tests with a single one. The cast hides
 * the null that comes back while none is drawn.
 */
const dialog = () => document.querySelector('dialog') as HTMLDialogElement;
/**
 * The close button shows only an icon and is known by its `aria-label`; the other buttons have no
 * label and are known by their text.
 */
const name = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent;
/**
 * A point near the page's corner, beside the dialog. The backdrop covers the body there, so
 * without `force` the click would wait for the body to be uncovered.
 */
const onBackdrop = { force: true, position: { x: 10, y: 10 } };

/** A page with one button that opens the dialog; `asked` hears what the dialog asks for. */
function Page({
  asked,
  keepOpen,
  ...rest
}: Partial<ModalProps> & { asked?: ModalProps['onOpenChange']; keepOpen?: boolean }) {
  const [open, setOpen] = useState(false);
  return (
    <div style={{ height: 780 }}>
      <Button onClick={() => setOpen(true)}>Rename</Button>
      <Modal
        title="Rename brand"
        footer={<Button>Save</Button>}
        {...rest}
        open={open}
        onOpenChange={(next, reason) => {
          asked?.(next, reason);
          // With `keepOpen` the request is heard but not followed, as by a host that refuses to
          // close.
          if (!keepOpen) setOpen(next);
        }}
      >
        {rest.children ?? <p>The brand’s files move with it.</p>}
      </Modal>
    </div>
  );
}

/**
 * The dialog gets its name from its heading, which is drawn only in the filled stage. Finding it
 * by name therefore also waits until the content is there.
 */
async function open() {
  await userEvent.click(page.getByRole('button', { name: 'Rename' }));
  await expect.element(page.getByRole('dialog', { name: 'Rename brand' })).toBeVisible();
}

test('is dismissed by a press on the backdrop that ends there, not by a drag across its edge', async () => {
  const asked = vi.fn();
  mount(<Page asked={asked} />);
  await open();
  const text = page.getByText('The brand’s files move with it.');
  // This drag begins on the text, so `began` is false from the start. The next one begins on the
  // backdrop and sets it, and the release over the text clears it again.
  await userEvent.dragAndDrop(text, document.body, { force: true, targetPosition: onBackdrop.position });
  await userEvent.dragAndDrop(document.body, text, { force: true, sourcePosition: onBackdrop.position });
  await userEvent.click(text);
  expect(asked).not.toHaveBeenCalled();
  expect(dialog().open).toBe(true);

  await userEvent.click(document.body, onBackdrop);
  // The whole list of calls is compared, so one press must ask exactly once and give its reason.
  expect(asked.mock.calls).toEqual([[false, 'backdrop']]);
  expect(dialog().open).toBe(false);
});

test('holds the page and the focus while open, and gives both back', async () => {
  // A value other than the empty default shows that the old one is put back and not merely
  // cleared.
  document.body.style.overflow = 'scroll';
  onTestFinished(() => {
    document.body.style.overflow = '';
  });
  mount(<Page />);
  await open();
  expect(document.body.style.overflow).toBe('hidden');
  // The focus moves in an animation frame after the dialog is shown, hence the wait.
  await vi.waitFor(() => expect(name()).toBe('Close dialog'));
  expect(await accessibilityFaults(dialog())).toEqual([]);
  // Only the close button and "Save" can take the focus, so two steps forward go round once, and
  // one step back from the first lands on the last.
  await userEvent.keyboard('{Tab}');
  expect(name()).toBe('Save');
  await userEvent.keyboard('{Tab}');
  expect(name()).toBe('Close dialog');
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(name()).toBe('Save');
  await userEvent.keyboard('{Escape}');
  expect(document.body.style.overflow).toBe('scroll');
  expect(name()).toBe('Rename');
});

test('stays however often Escape is pressed, when it may not be dismissed or its owner keeps it', async () => {
  const asked = vi.fn();
  // Without a close button and a footer nothing inside can take the focus, so the dialog itself
  // has to hold it.
  const { render } = mount(<Page asked={asked} dismissible={false} footer={null} />);
  await open();
  expect(document.querySelector('.modal__close')).toBeNull();
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(dialog());
  await userEvent.keyboard('{Escape}{Escape}{Escape}');
  await userEvent.click(document.body, onBackdrop);
  expect(asked).not.toHaveBeenCalled();
  expect(dialog().open).toBe(true);

  // The same page is drawn again and its `open` state stays true, so the dialog needn't be opened
  // anew. The spy has heard nothing so far, and the two presses below account for all its calls.
  render(<Page asked={asked} keepOpen />);
  await userEvent.keyboard('{Escape}{Escape}');
  expect(asked.mock.calls).toEqual([
    [false, 'escape-key'],
    [false, 'escape-key'],
  ]);
  expect(dialog().open).toBe(true);
});

test('leaves Escape to a list of options that stands open in it', async () => {
  mount(
    <Page>
      <Select aria-label="Platform">
        <option>Web</option>
        <option>iOS</option>
      </Select>
    </Page>,
  );
  await open();
  await userEvent.click(page.getByRole('combobox'));
  await userEvent.keyboard('{Escape}');
  expect(dialog().open).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(dialog().open).toBe(false);
});

test('gives the first focus to a field that asks for it', async () => {
  const onClose = vi.fn();
  mount(
    <ModalDialog title="New branch" width={480} onClose={onClose}>
      <TextInput aria-label="Branch name" autoFocus />
    </ModalDialog>,
  );
  // Frame callbacks run in the order they were requested. The dialog asked for its frame while
  // mounting, so `focusInside` has run by now and must have left the field alone.
  await new Promise(requestAnimationFrame);
  expect(name()).toBe('Branch name');
  // 480 is the widest that still counts as small; 481 would give `modal--medium`.
  expect(dialog().className).toBe('modal modal--small');
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

test('the page scrolls again when two dialogs close in the order in which they opened', () => {
  const dialogs = (first: boolean, second: boolean) => (
    <>
      <Modal title="Plan" open={first} onOpenChange={() => {}} />
      <Modal title="Feedback" open={second} onOpenChange={() => {}} />
    </>
  );
  // The first dialog saves the empty overflow and hides it. The second finds one already shown and
  // saves nothing; otherwise it would later put back "hidden" and the page would stay stuck.
  const { render } = mount(dialogs(true, false));
  render(dialogs(true, true));
  render(dialogs(false, true));
  expect(document.body.style.overflow).toBe('hidden');
  render(dialogs(false, false));
  expect(document.body.style.overflow).toBe('');
});

/** A dialog whose "Cancel" asks a question in a second one, which ends both. */
function Asking({ place }: { place: 'beside' | 'inside' }) {
  // Counts the dialogs on show: 0 for none, 1 for the feedback, 2 for the question as well.
  // "Discard" goes from 2 straight to 0, so both leave in one render.
  const [shown, setShown] = useState(0);
  const question = shown === 2 && (
    <ModalDialog
      title="Discard the draft?"
      onClose={() => setShown(1)}
      footer={<Button onClick={() => setShown(0)}>Discard</Button>}
    />
  );
  return (
    <>
      <Button onClick={() => setShown(1)}>Feedback</Button>
      {shown > 0 && (
        <ModalDialog
          title="Send feedback"
          onClose={() => setShown(0)}
          footer={<Button onClick={() => setShown(2)}>Cancel</Button>}
        >
          {place === 'inside' && question}
        </ModalDialog>
      )}
      {place === 'beside' && question}
    </>
  );
}

test.for(['beside', 'inside'] as const)('two dialogs, one %s the other, close at once and lead back', async (place) => {
  mount(<Asking place={place} />);
  for (const button of ['Feedback', 'Cancel', 'Discard']) {
    await userEvent.click(page.getByRole('button', { name: button }));
  }
  // The question was opened from "Cancel", which disappears with its dialog. The focus must
  // therefore pass on to the button that opened the first dialog.
  expect(name()).toBe('Feedback');
});

function Answered() {
  // Opened by a key pressed in the input, so that the input has both focus and caret when the
  // dialog is shown.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <input aria-label="Wish" onKeyDown={({ key }) => key === 'Enter' && setIsOpen(true)} />
      {isOpen && (
        <Modal
          open
          title="A plan"
          onOpenChange={() => {}}
          footer={<Button onClick={() => setIsOpen(false)}>No</Button>}
        >
          <textarea aria-label="Comment" />
        </Modal>
      )}
    </>
  );
}

test('whoever was typing goes on typing once the dialog is answered', async () => {
  mount(<Answered />);
  const field = page.getByRole('textbox', { name: 'Wish' });
  await userEvent.type(field, 'A card{Enter}');
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // The caret goes along, into a field that is soon gone.
  while (name() !== 'No') await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard(', small');
  // The caret stood at 6, behind "A card". Only if it is back there does the rest of the text land
  // at the end.
  await expect.element(field).toHaveValue('A card, small');
});
