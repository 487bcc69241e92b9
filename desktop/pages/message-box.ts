/*
 * Turns a message view into an alert dialog and hands it to `showDialog`, whose promise settles
 * with the index of the button that is clicked. The detail, the listing and the icon are left out
 * when the view has none. Left and right arrows move the focus among the buttons.
 */
import type { MessageView } from '../page-protocol.ts';
import { showDialog } from './dialog.ts';
import { element, icon } from './element.ts';

/**
 * A kind without a drawing here is shown with no icon.
 */
const ICONS: Partial<Record<MessageView['kind'], string>> = {
  info: 'M10 9v5M10 6.2v.1M17.5 10a7.5 7.5 0 1 1-15 0 7.5 7.5 0 0 1 15 0Z',
  question:
    'M7.8 7.7a2.3 2.3 0 1 1 3.3 2.1c-.7.4-1.1.9-1.1 1.6M10 14v.1M17.5 10a7.5 7.5 0 1 1-15 0 7.5 7.5 0 0 1 15 0Z',
  warning:
    'M10 8v3.5M10 14v.1M8.7 3.3 2.2 14.6c-.6 1 .1 2.2 1.3 2.2h13c1.2 0 1.9-1.2 1.3-2.2L11.3 3.3a1.5 1.5 0 0 0-2.6 0Z',
  error: 'm7.6 7.6 4.8 4.8m0-4.8-4.8 4.8M17.5 10a7.5 7.5 0 1 1-15 0 7.5 7.5 0 0 1 15 0Z',
};

/** Answers the number of the button that was pressed. */
export function askMessage(view: MessageView): Promise<number> {
  return showDialog((settle) => {
    const buttons = view.buttons.map((label, index) =>
      element(
        'button',
        {
          type: 'button',
          className: index === view.defaultButton ? 'button button--main' : 'button',
          onclick: () => settle(index),
        },
        label,
      ),
    );
    const drawing = ICONS[view.kind];
    const text = element(
      'div',
      { className: 'message__text' },
      element('h1', { className: 'message__message', id: 'message' }, view.message),
      ...(view.detail ? [element('p', { className: 'message__detail', id: 'detail' }, view.detail)] : []),
      // Can be focused, so that keys scroll it.
      ...(view.listing ? [element('pre', { className: 'message__listing', tabIndex: 0 }, view.listing)] : []),
    );
    const dialog = element(
      'section',
      { className: view.listing ? 'card message message--wide' : 'card message', role: 'alertdialog' },
      element('header', { className: 'card__title', id: 'title' }, view.title),
      element('div', { className: 'message__body' }, ...(drawing ? [icon(drawing, `icon--${view.kind}`)] : []), text),
      element('footer', { className: 'card__actions' }, ...buttons),
    );
    // Names both ids, so that the title and the message together make up the dialog's accessible
    // name.
    dialog.setAttribute('aria-labelledby', 'title message');
    if (view.detail) dialog.setAttribute('aria-describedby', 'detail');
    dialog.addEventListener('keydown', (event) => {
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
      const current = buttons.indexOf(document.activeElement as HTMLButtonElement);
      // Wraps around: from the last of two buttons, ArrowRight goes to 0. While the listing has
      // the focus, `current` is -1 and ArrowRight goes to 0 as well.
      if (step) buttons[(current + step + buttons.length) % buttons.length]?.focus();
    });
    // When no button has the default number, the dialog itself is offered for the focus.
    return { dialog, focus: buttons[view.defaultButton] ?? dialog, whenLeft: view.cancelButton };
  });
}
