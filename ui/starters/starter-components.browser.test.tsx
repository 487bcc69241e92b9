/** The components that new projects start with, under real keys and clicks. */
import { createRef, type ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  type AccordionProps,
  AccordionTrigger,
} from '../../templates/components/react/Accordion/Accordion.tsx';
import { Badge, type BadgeProps } from '../../templates/components/react/Badge/Badge.tsx';
import { Button } from '../../templates/components/react/Button/Button.tsx';
import { Checkbox } from '../../templates/components/react/Checkbox/Checkbox.tsx';
import { Input } from '../../templates/components/react/Input/Input.tsx';
import { Radio } from '../../templates/components/react/Radio/Radio.tsx';
import { Select, type SelectProps } from '../../templates/components/react/Select/Select.tsx';
import { Typography } from '../../templates/components/react/Typography/Typography.tsx';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';

// The text is compared as a whole. A count of 0 is shown and wins over the children, 150 is cut to
// "99+" by a max of 99, and a dot drops its number. With srText both texts are in the document, so
// "3" and "unread" run together.
test.each<[BadgeProps, string]>([
  [{ count: 0, children: 'New' }, '0'],
  [{ count: 150, max: 99 }, '99+'],
  [{ count: 3, dot: true }, ''],
  [{ count: 3, srText: 'unread' }, '3unread'],
])('a badge with %o shows "%s"', (props, text) => {
  expect(mount(<Badge {...props} />).host.textContent).toBe(text);
});

test('what a badge says in words is read in place of its number', () => {
  const { host } = mount(<Badge count={120} max={99} srText="120 places left" />);
  // Takes out what screen readers skip, so that the text left over is what they read. The "99+"
  // has to be in a hidden element, or it would still be in front of the words.
  for (const hidden of host.querySelectorAll('[aria-hidden=true]')) hidden.remove();
  expect(host.textContent).toBe('120 places left');
});

test('an error belongs to the description of a choice, not to its name as well', async () => {
  mount([
    <Checkbox key="a" label="Agree" error="Tick it." />,
    <Radio key="b" name="size" value="s" label="Small" error="Sold out." />,
  ]);
  // The name is compared in full: an error inside the label would give "Agree Tick it." and fail.
  // The error has to be tied to the input as its description instead.
  for (const [role, name, error] of [
    ['checkbox', 'Agree', 'Tick it.'] as const,
    ['radio', 'Small', 'Sold out.'] as const,
  ]) {
    await expect.element(page.getByRole(role)).toHaveAccessibleName(name);
    await expect.element(page.getByRole(role)).toHaveAccessibleDescription(error);
  }
});

test('a dot with a name is accessible', async () => {
  expect(await accessibilityFaults(mount(<Badge dot aria-label="Online" />).host)).toEqual([]);
});

test('hidden text of a badge far down a list that scrolls does not lengthen the page', () => {
  // The badge lies 3000 pixels down in a box that is 100 high. Visually hidden text is often
  // positioned absolutely, and without a positioned ancestor inside the box it escapes the
  // clipping and stretches the document instead.
  mount(
    <div style={{ height: 100, overflow: 'auto' }}>
      <div style={{ height: 3000 }} />
      <Badge count={3} srText="3 unread messages" />
    </div>,
  );
  expect(document.documentElement.scrollHeight).toBeLessThan(3000);
});

test('a button submits a form only when it is told to', async () => {
  // Without preventDefault the browser would leave the test page on submit. A plain HTML button in
  // a form submits by default, so Button has to set another type itself for Cancel to pass.
  const onSubmit = vi.fn((event) => event.preventDefault());
  mount(
    <form onSubmit={onSubmit}>
      <Button>Cancel</Button>
      <Button type="submit">Send</Button>
    </form>,
  );
  await userEvent.click(page.getByRole('button', { name: 'Cancel' }));
  expect(onSubmit).not.toHaveBeenCalled();
  await userEvent.click(page.getByRole('button', { name: 'Send' }));
  expect(onSubmit).toHaveBeenCalledOnce();
});

test('a field names its message before the notes of its owner', () => {
  const { host } = mount(<Input id="mail" error="No address" helperText="Where we write" aria-describedby="note" />);
  const input = host.querySelector('input');
  // The id of the message is made from the id of the field, "mail" giving "mail-message", and the
  // owner's "note" is kept after it. Of the two messages the error wins over the helper text, as
  // the last check shows.
  expect(input?.getAttribute('aria-describedby')).toBe('mail-message note');
  expect(input?.getAttribute('aria-invalid')).toBe('true');
  expect(host.querySelector('#mail-message')?.textContent).toBe('No address');
});

test('a click anywhere in the frame of a field reaches the field, except on another control', async () => {
  const { host } = mount(<Input prefix="$" suffix={<button type="button">Clear</button>} />);
  // The prefix is mere text and cannot take the focus, so the field has to pass the click on to
  // its input. The suffix is a button and must keep the focus it gets.
  await userEvent.click(page.getByText('$'));
  expect(document.activeElement).toBe(host.querySelector('input'));
  await userEvent.click(page.getByText('Clear'));
  expect(document.activeElement).toBe(host.querySelector('button'));
});

test('what its owner says to assistive technology stays', () => {
  // "grammar" is a valid value of aria-invalid that says more than true, so the field must not
  // replace it with a state of its own.
  const { host } = mount([<Input key="a" aria-invalid="grammar" />, <Badge key="b" aria-hidden />]);
  expect(host.querySelector('input')?.getAttribute('aria-invalid')).toBe('grammar');
  expect(host.querySelector('.badge')?.getAttribute('aria-hidden')).toBe('true');
});

test('a checkbox follows its indeterminate state, and hands out its input', () => {
  const input = createRef<HTMLInputElement>();
  const { render } = mount(<Checkbox ref={input} label="All" indeterminate />);
  expect(input.current?.indeterminate).toBe(true);
  // A real click makes the browser clear the indeterminate state while the props stay the same.
  // The next render has to set it again, which an effect that runs only when the prop changes
  // would miss.
  input.current?.click();
  render(<Checkbox ref={input} label="All" indeterminate />);
  expect(input.current?.indeterminate).toBe(true);
  render(<Checkbox ref={input} label="All" />);
  expect(input.current?.indeterminate).toBe(false);
});

test('text keeps its look on another element', () => {
  const { host } = mount(
    <Typography variant="heading" as="label" htmlFor="mail">
      Hello
    </Typography>,
  );
  // Comparing the whole markup also shows that variant and as do not end up as attributes, and
  // that the class follows the variant and not the element.
  expect(host.innerHTML).toBe(
    '<label for="mail" class="typography typography--heading typography--default">Hello</label>',
  );
});

/**
 * The disabled option comes last, so that End and going around have to stop at Cherry instead of
 * the real end of the list.
 */
const FRUITS = [
  { value: 'apple', label: 'Apple' },
  { value: 'cherry', label: 'Cherry' },
  { value: 'durian', label: 'Durian', disabled: true },
] as const;

/** A select between two buttons, and what it reported. */
function mountSelect(props: Partial<SelectProps> = {}) {
  // Chosen values and the words open and close share one list, so a test checks their order as
  // well as their number.
  const reports: string[] = [];
  // Later props win: the defaults, then those of the test, then a change. A change starts again
  // from the props of the test, so an earlier change does not carry over.
  const draw = (changed?: Partial<SelectProps>) => (
    <>
      <button type="button">Before</button>
      <Select
        options={FRUITS}
        label="Fruit"
        onChange={(value) => reports.push(value)}
        onOpen={() => reports.push('open')}
        onClose={() => reports.push('close')}
        {...props}
        {...changed}
      />
      <button type="button">Next</button>
    </>
  );
  const { host, render } = mount(draw());
  const trigger = host.querySelector('[role=combobox]') as HTMLElement;
  // Keys go to the focused element, so tests can type at once without clicking, which would open
  // the list.
  trigger.focus();
  // The focus stays on the trigger while the list is used, so the current option is known only
  // through the id in aria-activedescendant. Without that attribute the result is null.
  const highlighted = () => {
    const id = trigger.getAttribute('aria-activedescendant');
    return id && document.getElementById(id)?.textContent;
  };
  return { host, trigger, reports, highlighted, change: (props: Partial<SelectProps>) => render(draw(props)) };
}

test('the keys of a select go around its enabled options and choose one', async () => {
  const { trigger, reports, highlighted } = mountSelect();
  const seen = [];
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'Home', 'End']) {
    await userEvent.keyboard(`{${key}}`);
    seen.push(highlighted());
  }
  // The first ArrowDown opens the list on Apple and the second goes to Cherry. The third passes
  // Durian and comes around to Apple, from where ArrowUp goes back around to Cherry.
  expect(seen).toEqual(['Apple', 'Cherry', 'Apple', 'Cherry', 'Apple', 'Cherry']);
  await userEvent.keyboard('{Enter}');
  // Moving the highlight reports nothing. Enter reports the value first and the closing after it.
  expect(reports).toEqual(['open', 'cherry', 'close']);
  expect(trigger.getAttribute('aria-expanded')).toBe('false');
});

// The second row presses Enter nine times before releasing it, as a held key repeats. If the
// repeats counted as new presses, the second would choose the highlighted option and close the
// list.
test.each([' ', '{Enter>9/}'])('"%s" opens a select and leaves it open, however long the key is held', async (keys) => {
  const { reports } = mountSelect();
  await userEvent.keyboard(keys);
  expect(reports).toEqual(['open']);
});

test('Tab closes a select and goes on', async () => {
  const { reports } = mountSelect();
  await userEvent.keyboard('{ArrowDown}{Tab}');
  // No value stands between the two: Tab leaves the highlighted Apple unchosen. The focus still
  // moves on as usual, to the button after the select.
  expect(reports).toEqual(['open', 'close']);
  expect(document.activeElement?.textContent).toBe('Next');
});

test('a disabled option cannot be chosen, and the list stays open', async () => {
  // A disabled option can be the current value, and then the list opens with the highlight on it.
  // That makes it possible to try Enter on an option the arrow keys would pass.
  const { host, reports, highlighted } = mountSelect({ value: 'durian' });
  await userEvent.keyboard('{Enter}');
  expect(highlighted()).toBe('Durian');
  await userEvent.keyboard('{Enter}');
  // Forced, because the usual checks before a click may wait for the option to become enabled.
  await userEvent.click(host.querySelector('.select__option--disabled') as Element, { force: true });
  expect(reports).toEqual(['open']);
});

test('a select is chosen from and left with the pointer', async () => {
  const { trigger, reports } = mountSelect();
  await userEvent.click(trigger);
  await userEvent.click(page.getByRole('option', { name: 'Cherry' }));
  await userEvent.click(trigger);
  await userEvent.click(page.getByRole('button', { name: 'Before' }));
  // The first round chooses and so reports a value before it closes. The second is left by a click
  // outside, which closes the list without a value.
  expect(reports).toEqual(['open', 'cherry', 'close', 'open', 'close']);
});

test('the keys of a select go around options that came after it opened', async () => {
  // The list opens with nothing to highlight. Once the options are there, ArrowUp starts from no
  // highlight and has to reach the last one, which shows that the keys work on the current options
  // and not on those from the time of opening.
  const { change, highlighted } = mountSelect({ options: [] });
  await userEvent.keyboard('{Enter}');
  change({ options: FRUITS.slice(0, 2) });
  await userEvent.keyboard('{ArrowUp}');
  expect(highlighted()).toBe('Cherry');
});

test('a select that is disabled while it is open closes for good', async () => {
  const { change, trigger, reports } = mountSelect();
  await userEvent.keyboard('{Enter}');
  // Being disabled has to end the open state and not just hide the list, or enabling the select
  // again would bring the list back. The closing is reported once.
  change({ disabled: true });
  change({ disabled: false });
  expect(trigger.getAttribute('aria-expanded')).toBe('false');
  expect(reports).toEqual(['open', 'close']);
});

test('the highlighted option of a long list is in view', async () => {
  // Forty options with the value in the thirties make the list open far from its top, and leave
  // room to scroll both ways.
  const options = Array.from({ length: 40 }, (_, index) => ({ value: `${index}`, label: `Option ${index}` }));
  const { host, highlighted } = mountSelect({ options, value: '30' });
  await userEvent.keyboard('{Enter}');
  const list = host.querySelector('ul') as HTMLElement;
  // With a height of 100 pixels set by hand, the list has to scroll whatever the styles on the
  // page are.
  Object.assign(list.style, { maxHeight: '100px', overflow: 'auto' });
  const isInView = (index: number) => {
    // The pixel of tolerance on both sides allows for fractional positions after scrolling.
    const [outer, inner] = [list, list.children[index] as Element].map((element) => element.getBoundingClientRect());
    return (inner?.top ?? 0) >= (outer?.top ?? 0) - 1 && (inner?.bottom ?? 0) <= (outer?.bottom ?? 0) + 1;
  };
  await userEvent.keyboard('{End}');
  expect(isInView(39)).toBe(true);
  // From the last option ArrowDown goes around to the first, so the list has to scroll all the way
  // back.
  await userEvent.keyboard('{ArrowDown}');
  expect(isInView(0)).toBe(true);

  // The pointer rests on an option, under which other options then come to lie.
  await userEvent.hover(list.children[1] as Element);
  expect(highlighted()).toBe('Option 1');
  await userEvent.keyboard('{End}');
  // End scrolls the list under the resting pointer, which then lies over an option in the
  // thirties. The browser may report that like a movement of the pointer, yet the highlight must
  // stay where the key put it. Polled, since the hover state follows the scrolling with a delay.
  await expect.poll(() => list.querySelector('li:hover')?.textContent).toMatch(/3\d/);
  expect(highlighted()).toBe('Option 39');
});

// Without a label the select needs an accessible name from elsewhere. The error and the required
// mark are there so that their attributes are checked too.
test.each([['Fruit'], [undefined]])('an open select with the label %o is accessible', async (label) => {
  const { host } = mountSelect({ label, required: true, error: 'Choose one.' });
  await userEvent.keyboard('{Enter}');
  expect(await accessibilityFaults(host)).toEqual([]);
});

/** Three sections, of which the second has a link and can be disabled. */
function mountAccordion(props: AccordionProps = {}, options: { disabled?: boolean; content?: ReactNode } = {}) {
  const reports: string[][] = [];
  // Only section b shows this content; its default link gives the tests something to reach with
  // Tab.
  const draw = (content: ReactNode = <a href="#b">Link of b</a>) => (
    <Accordion onValueChange={(value) => reports.push(value)} {...props}>
      {['a', 'b', 'c'].map((value) => (
        <AccordionItem key={value} value={value} disabled={value === 'b' && options.disabled}>
          <AccordionTrigger>{value}</AccordionTrigger>
          <AccordionContent>{value === 'b' ? content : `Text of ${value}`}</AccordionContent>
        </AccordionItem>
      ))}
    </Accordion>
  );
  const { host, render } = mount(draw());
  // Collected once after the first render, so buttons that later content brings in are not among
  // them.
  const triggers = [...host.querySelectorAll('button')];
  return {
    host,
    reports,
    triggers,
    // Draws the same accordion again, so sections that are open stay open while the content of b
    // changes.
    changeContent: (content: ReactNode) => render(draw(content)),
    // Clicks one after another, in the order given. The name has to match exactly, since "a" would
    // otherwise also find any button with that letter in its name.
    click: async (...names: string[]) => {
      // By force, since a section that has to stay open says that its button does nothing.
      for (const name of names) await userEvent.click(page.getByRole('button', { name, exact: true }), { force: true });
    },
    open: () => triggers.filter((one) => one.ariaExpanded === 'true').map((one) => one.textContent),
  };
}

// The clicks are a, b and b again. By default the last one closes b and reports an empty list.
// Where one section has to stay open, it reports b once more and b stays. With several allowed, a
// remains after b is closed. With a fixed value the reports follow the clicks, but c stays open
// because the owner never changes it.
test.each<[AccordionProps, string[][], string[]]>([
  [{}, [['a'], ['b'], []], []],
  [{ collapsible: false }, [['a'], ['b'], ['b']], ['b']],
  [{ allowMultiple: true }, [['a'], ['a', 'b'], ['a']], ['a']],
  [{ value: ['c'] }, [['a'], ['b'], ['b']], ['c']],
])('an accordion with %o reports what is open', async (props, expected, open) => {
  const accordion = mountAccordion(props);
  await accordion.click('a', 'b', 'b');
  expect(accordion.reports).toEqual(expected);
  expect(accordion.open()).toEqual(open);
});

test('the last open section stays open where one has to be', async () => {
  const { click, reports, open } = mountAccordion({ allowMultiple: true, collapsible: false, defaultValue: ['a'] });
  await click('a');
  // With several sections allowed, a click that may not close the last one reports nothing, unlike
  // the single mode above, which reports the same value again.
  expect(reports).toEqual([]);
  expect(open()).toEqual(['a']);
});

test('the arrow keys pass a disabled section', async () => {
  const { triggers } = mountAccordion({}, { disabled: true });
  // The middle button is really disabled and cannot take the focus, so the arrow keys have to look
  // for the next enabled one in both directions.
  expect(triggers.map(({ disabled }) => disabled)).toEqual([false, true, false]);
  triggers[0]?.focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement?.textContent).toBe('c');
  await userEvent.keyboard('{ArrowUp}');
  expect(document.activeElement?.textContent).toBe('a');
});

test('screen readers find the sections by their headings, and hear which one has to stay open', () => {
  const { host, triggers } = mountAccordion({ headingLevel: 2, collapsible: false, defaultValue: ['a'] });
  expect([...host.querySelectorAll('h2')].map((heading) => heading.textContent)).toEqual(['a', 'b', 'c']);
  // Only the open section that may not close is marked. Null means that the attribute is absent,
  // so the other two count as usable.
  expect(triggers.map(({ ariaDisabled }) => ariaDisabled)).toEqual(['true', null, null]);
});

test('the arrow keys, Home and End go from heading to heading', async () => {
  const { triggers, changeContent } = mountAccordion();
  // Puts a second accordion into section b. Its trigger lies inside the outer accordion too, and
  // the keys of the outer one must not stop at it.
  changeContent(
    <Accordion>
      <AccordionTrigger value="inner">Of an accordion inside</AccordionTrigger>
    </Accordion>,
  );
  triggers[0]?.focus();
  const seen = [];
  for (const key of ['ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Home', 'End']) {
    await userEvent.keyboard(`{${key}}`);
    seen.push(document.activeElement?.textContent);
  }
  // Starting on a, ArrowUp goes around to c and ArrowDown around to a again; then come b and c,
  // with the inner trigger between them left out.
  expect(seen).toEqual(['c', 'a', 'b', 'c', 'a', 'c']);
});

test('links of closed sections cannot be reached with Tab', async () => {
  const { triggers, click } = mountAccordion();
  triggers[1]?.focus();
  await userEvent.tab();
  // The content of b is in the document while it is closed, so the link has to be taken out of the
  // Tab order. After the click the focus is on b again, and the same key reaches the link.
  expect(document.activeElement?.textContent).toBe('c');
  await click('b');
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe('Link of b');
});

test('an open section is as tall as its content, also when that changes by itself', async () => {
  const { host, changeContent } = mountAccordion({ defaultValue: ['b'] });
  const panel = host.querySelector('.accordion__content--expanded') as HTMLElement;
  changeContent(<div style={{ height: 200, margin: '16px 0' }} />);
  // 200 pixels of content and twice 16 of margin make 232, so the margins must count inside the
  // panel and not collapse out of it. Polled, as the height may take a moment to settle.
  await expect.poll(() => panel.offsetHeight).toBe(232);
  // Changes the element directly, without a render by React. The panel still has to follow, to 320
  // and 32, which is 352.
  (panel.querySelector('.accordion__content-inner > div') as HTMLElement).style.height = '320px';
  await expect.poll(() => panel.offsetHeight).toBe(352);
});

test('refs of every kind reach the elements', () => {
  const object = createRef<HTMLButtonElement>();
  const callback = vi.fn();
  mount(
    <Accordion>
      <AccordionItem value="a">
        <AccordionTrigger ref={object}>a</AccordionTrigger>
        <AccordionContent ref={(element) => callback(element?.role)}>Text</AccordionContent>
      </AccordionItem>
    </Accordion>,
  );
  // The id ends with the value of the item; the part in the middle is left open, since the test
  // does not depend on it.
  expect(object.current?.getAttribute('aria-controls')).toMatch(/^accordion-content-.*-a$/);
  expect(callback).toHaveBeenCalledWith('region');
});

test('a part of an accordion does not stand alone', () => {
  // The error is thrown while rendering, so mount has to run inside the function for the check to
  // catch it.
  expect(() => mount(<AccordionTrigger>a</AccordionTrigger>)).toThrow(
    'Accordion compound components must be used within Accordion',
  );
});
