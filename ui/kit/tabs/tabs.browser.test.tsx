/*
 * Drives the tabs by keyboard and pointer in a browser and checks focus, selection, panels and
 * accessible names. Most tests use one shared set of four tabs, whose irregular members matter:
 * the first is disabled, one value contains spaces and an ampersand, and the last has no panel.
 * The mock that the helper returns records which values were selected.
 */
import { Box, Eye, Palette, Type } from 'lucide-react';
import { renderToString } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Tab, TabPanel, Tabs, type TabsProps } from '../kit.ts';

/**
 * With no value given, the selection starts at Colour, the first enabled tab. The props come after
 * onValueChange and could replace it, in which case the returned mock would record nothing.
 */
function draw(props: TabsProps = {}) {
  const onValueChange = vi.fn();
  mount(
    <Tabs onValueChange={onValueChange} {...props}>
      <Tab value="closed" icon={Box} disabled>
        Closed
      </Tab>
      <Tab value="colour" icon={Palette}>
        Colour
      </Tab>
      <Tab value="type & size" icon={Type}>
        Type
      </Tab>
      <Tab value="preview" icon={Eye}>
        Preview
      </Tab>
      <TabPanel value="colour">Colour panel</TabPanel>
      <TabPanel value="type & size">Type panel</TabPanel>
    </Tabs>,
  );
  return onValueChange;
}

/**
 * Includes the text of a tooltip, which sits inside its tab: a selected tab reads Colour, an
 * unselected one ColourColour.
 */
const focused = () => document.activeElement?.textContent;

test('arrow keys, Home and End move among the enabled tabs, around the ends, and select', async () => {
  const onValueChange = draw({ 'aria-label': 'Foundations' });
  await expect.element(page.getByRole('tablist', { name: 'Foundations' })).toBeVisible();
  await userEvent.keyboard('{Tab}');
  expect(focused()).toBe('Colour');
  // Left from the first enabled tab wraps to Preview and right from there wraps back, passing over
  // the disabled tab.
  for (const [key, label] of [
    ['{ArrowLeft}', 'Preview'],
    ['{ArrowRight}', 'Colour'],
    ['{End}', 'Preview'],
    ['{Home}', 'Colour'],
    ['{ArrowRight}', 'Type'],
  ] as const) {
    await userEvent.keyboard(key);
    await expect.element(page.getByRole('tab', { selected: true })).toHaveTextContent(label);
    expect(focused()).toBe(label);
  }
  // One call for each key and none for the initial selection.
  expect(onValueChange.mock.calls.flat()).toEqual(['preview', 'colour', 'preview', 'colour', 'type & size']);
  await userEvent.keyboard('{Tab}');
  expect(focused()).toBe('Type panel');
});

test('in manual mode the arrows move the focus, and Enter or Space selects', async () => {
  draw({ activationMode: 'manual' });
  // The arrow has moved the focus to Type, yet the panel of Colour must still be the visible one.
  await userEvent.keyboard('{Tab}{ArrowRight}');
  await expect.element(page.getByRole('tabpanel')).toHaveTextContent('Colour panel');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('tabpanel')).toHaveTextContent('Type panel');
  // The blank after Home is a press of the Space key.
  await userEvent.keyboard('{Home} ');
  await expect.element(page.getByRole('tabpanel')).toHaveTextContent('Colour panel');
});

test('a value that no tab stands for leaves the list within reach of the keyboard', async () => {
  const onValueChange = draw({ value: 'settings' });
  await userEvent.keyboard('{Tab}');
  // No tab is selected here, so Colour carries its tooltip and its text is doubled; hence contain
  // rather than an exact match.
  expect(focused()).toContain('Colour');
  // In automatic mode Enter has no handling of its own and reaches select through the button's
  // click.
  await userEvent.keyboard('{Enter}');
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith('colour');
});

test('under the pointer a folded tab shows its label, and keeps its name', async () => {
  draw();
  await userEvent.hover(page.getByRole('tab', { name: 'Type' }));
  await expect.element(page.getByRole('tooltip', { name: 'Type' })).toBeVisible();
  // The tooltip repeats the label inside the button; without aria-labelledby the name would hold
  // it twice.
  await expect.element(page.getByRole('tab', { name: 'Type' })).toHaveAccessibleName('Type');
});

test('a caller that prevents the default keeps the tab from acting', async () => {
  const onValueChange = vi.fn();
  mount(
    <Tabs onValueChange={onValueChange}>
      <Tab value="a" icon={Box}>
        First
      </Tab>
      <Tab value="b" icon={Box} onClick={(event) => event.preventDefault()}>
        Second
      </Tab>
    </Tabs>,
  );
  // The first tab is selected from the start, so a click on the second would report a change if it
  // were not prevented.
  await userEvent.click(page.getByRole('tab', { name: 'Second' }));
  expect(onValueChange).not.toHaveBeenCalled();
});

test('a part outside its parent says so', () => {
  // Rendering to a string throws straight to the caller, with no root or error boundary between.
  expect(() => renderToString(<TabPanel value="a" />)).toThrow('TabPanel must be used within Tabs.');
});
