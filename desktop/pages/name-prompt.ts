/*
 * Shows a small form with one text field and settles with the trimmed name once the caller's
 * `accept` has resolved for it. Typing enables the button and clears the last failure; submitting
 * hands the name over and waits.
 */
import { showDialog } from './dialog.ts';
import { element } from './element.ts';

/** Asks for one name and keeps asking until `accept` takes it. Null when the user cancels. */
export function askName(
  title: string,
  buttonLabel: string,
  accept: (name: string) => Promise<unknown>,
): Promise<string | null> {
  return showDialog<string | null>((settle) => {
    const name = element('input', { className: 'field', spellcheck: false, ariaLabel: 'Name' });
    const failure = element('p', { className: 'prompt__failure', role: 'alert' });
    // Has no `type` and so submits the form: a click and Enter in the field take the same path.
    const confirm = element('button', { className: 'button button--main', disabled: true }, buttonLabel);
    const cancel = element('button', { type: 'button', className: 'button', onclick: () => settle(null) }, 'Cancel');
    name.oninput = () => {
      confirm.disabled = name.value.trim() === '';
      failure.textContent = '';
    };
    const dialog = element(
      'form',
      { className: 'card prompt', role: 'dialog', ariaLabel: title, noValidate: true },
      element('header', { className: 'card__title' }, title),
      element('div', { className: 'prompt__body' }, name, failure),
      element('footer', { className: 'card__actions' }, cancel, confirm),
    );
    dialog.addEventListener('submit', async (event) => {
      event.preventDefault();
      const text = name.value.trim();
      if (!text) return;
      try {
        // A rejection keeps the dialog open, shows the error's message and returns the focus to
        // the field for another attempt.
        await accept(text);
        settle(text);
      } catch (error) {
        failure.textContent = (error as Error).message;
        name.focus();
      }
    });
    return { dialog, focus: name, whenLeft: null };
  });
}
