/** The fields that new projects start with, in a form of the browser's own. */
import { type FormEvent, useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button } from '../../templates/components/react/Button/Button.tsx';
import { Checkbox } from '../../templates/components/react/Checkbox/Checkbox.tsx';
import { Input } from '../../templates/components/react/Input/Input.tsx';
import { Radio } from '../../templates/components/react/Radio/Radio.tsx';
import { Select } from '../../templates/components/react/Select/Select.tsx';
import { mount } from '../kit/foundation/mount.ts';

const FRUITS = [
  { value: 'apple', label: 'Apple' },
  { value: 'cherry', label: 'Cherry' },
];

/**
 * The select stands outside the form and belongs to it only through the form attribute. Checking,
 * sending and resetting therefore all have to work without the form being its ancestor.
 */
function Order({ first, onSubmit }: { first?: string; onSubmit?: (event: FormEvent<HTMLFormElement>) => void }) {
  const [fruit, setFruit] = useState(first);
  return (
    <>
      <form id="order" onSubmit={onSubmit}>
        <Input label="Name" name="name" required />
        <Checkbox label="Gift" name="gift" value="yes" />
        <Radio label="Small" name="size" value="s" required />
        <Radio label="Large" name="size" value="l" />
        <Button type="submit">Send</Button>
        <Button type="reset">Clear</Button>
      </form>
      <Select label="Fruit" name="fruit" form="order" required options={FRUITS} value={fruit} onChange={setFruit} />
    </>
  );
}

const press = (name: string) => userEvent.click(page.getByRole('button', { name }));
const chosen = () => page.getByRole('combobox').element().textContent;
/**
 * Reads what the browser would send: a checkbox or radio group with nothing checked has no entry
 * at all.
 */
const filled = () => Object.fromEntries(new FormData(document.forms[0]));

test('a form asks for every field that is missing, sends them all, and clears them', async () => {
  const sent: object[] = [];
  const onSubmit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    sent.push(filled());
  };
  mount(<Order onSubmit={onSubmit} />);
  await press('Send');
  // The browser stops the submit and focuses the first field that fails, so onSubmit is not
  // called. With the name and size given, the fruit is the one left, and its focus has to land on
  // the visible combobox.
  expect(document.activeElement).toBe(page.getByLabelText('Name').element());
  await userEvent.keyboard('Ada');
  await userEvent.click(page.getByText('Large'));
  await press('Send');
  expect(document.activeElement).toBe(page.getByRole('combobox').element());
  expect(sent).toEqual([]);

  // Enter opens the list on Apple, ArrowDown goes to Cherry and Enter chooses it.
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
  await userEvent.click(page.getByText('Gift'));
  await press('Send');
  expect(sent).toEqual([{ name: 'Ada', gift: 'yes', size: 'l', fruit: 'cherry' }]);

  await press('Clear');
  await expect.poll(chosen).toBe('Select an option');
  // Gift and size are gone because nothing is checked; the other two remain as empty texts.
  expect(filled()).toEqual({ name: '', fruit: '' });
});

test('a reset brings a select back to its first choice, unless the form is kept as it is', async () => {
  mount(<Order first="apple" />);
  const choose = () => userEvent.keyboard('{Enter}{ArrowDown}{Enter}');
  page.getByRole('combobox').element().focus();
  await choose();
  // Stops only the first reset, and only once the event has bubbled up to the document. A select
  // that acted on the event at once would not yet know that it is cancelled.
  document.addEventListener('reset', (event) => event.preventDefault(), { once: true });
  await press('Clear');
  // Gives a late, wrong reset the time to show itself before the check.
  await new Promise((done) => setTimeout(done, 20));
  expect([chosen(), filled().fruit]).toEqual(['Cherry', 'cherry']);
  await press('Clear');
  await expect.poll(chosen).toBe('Apple');
  // Once more, with nothing to change.
  await press('Clear');
  // The state is Apple already, so React may have nothing to draw, yet the value in the form has
  // to survive the browser's reset.
  expect(filled().fruit).toBe('apple');
});
