/*
 * Shows Checkbox in Storybook, mostly as single boxes driven by args, with fixed columns for the
 * disabled states and for a group. No story controls the ticked state: defaultChecked only sets
 * the start, and the browser keeps track from there.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Checkbox } from './Checkbox';

const meta: Meta<typeof Checkbox> = {
  title: 'Components/Checkbox',
  component: Checkbox,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    indeterminate: { control: 'boolean' },
    disabled: { control: 'boolean' },
    required: { control: 'boolean' },
    label: { control: 'text' },
    error: { control: 'text' },
  },
};

export default meta;
type Story = StoryObj<typeof Checkbox>;

const column = { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 8 } as const;

export const Default: Story = { args: { label: 'Send me a weekly summary' } };

export const Checked: Story = { args: { label: 'Keep me signed in', defaultChecked: true } };

/**
 * Checkbox sets this state on the DOM node after each render, so a click clears the dash until the
 * next render.
 */
export const Indeterminate: Story = { args: { label: 'Select all projects', indeterminate: true } };

export const WithError: Story = {
  args: { label: 'I accept the terms', error: 'Accept the terms to go on.', required: true },
};

export const Disabled: Story = {
  render: () => (
    <div style={column}>
      <Checkbox disabled label="Not included" />
      <Checkbox disabled label="Included" defaultChecked />
      <Checkbox disabled label="Partly included" indeterminate />
    </div>
  ),
};

/**
 * With no visible label, aria-label passes through to the input and names it.
 */
export const WithoutLabel: Story = { args: { 'aria-label': 'Select row' } };

/**
 * The boxes share a name but stay independent; a form would send one "toppings" entry for each
 * ticked box.
 */
export const Group: Story = {
  render: () => (
    <div style={column}>
      <Checkbox name="toppings" value="tomato" label="Tomato" defaultChecked />
      <Checkbox name="toppings" value="olives" label="Olives" />
      <Checkbox name="toppings" value="basil" label="Basil" />
      <Checkbox name="toppings" value="truffle" label="Truffle (sold out)" disabled />
    </div>
  ),
};
