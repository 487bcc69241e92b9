/*
 * Shows Select in Storybook. Since Select keeps no choice of its own, the default render wraps it
 * in Controlled, which holds the value in state. Stories supply only args on top of the shared
 * fruit list.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { useState } from 'react';
import { Select, type SelectProps } from './Select';

/**
 * The disabled entry lets the keyboard be tried: Arrow Down from Cherry skips it and lands on
 * Elderberry.
 */
const fruits = [
  { value: 'apple', label: 'Apple' },
  { value: 'banana', label: 'Banana' },
  { value: 'cherry', label: 'Cherry' },
  { value: 'durian', label: 'Durian (out of season)', disabled: true },
  { value: 'elderberry', label: 'Elderberry' },
];

/**
 * The value arg only seeds the state, so changing it later has no effect until the story is
 * mounted again.
 */
function Controlled({ value: initial, onChange, ...rest }: SelectProps) {
  const [value, setValue] = useState(initial);
  return (
    <Select
      {...rest}
      value={value}
      onChange={(next, option) => {
        // After a form reset this can be an empty value, which matches no fruit and brings the
        // placeholder back.
        setValue(next);
        onChange?.(next, option);
      }}
    />
  );
}

const meta: Meta<typeof Select> = {
  title: 'Components/Select',
  component: Select,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    disabled: { control: 'boolean' },
    required: { control: 'boolean' },
    label: { control: 'text' },
    placeholder: { control: 'text' },
    error: { control: 'text' },
    helperText: { control: 'text' },
  },
  args: { options: fruits },
  decorators: [(Story) => <div style={{ width: 360, maxWidth: '100%' }}>{Story()}</div>],
  render: (args) => <Controlled {...args} />,
};

export default meta;
type Story = StoryObj<typeof Select>;

export const Default: Story = {};

export const WithLabel: Story = { args: { label: 'Favorite fruit' } };

export const WithValue: Story = { args: { label: 'Favorite fruit', value: 'cherry' } };

export const WithHelperText: Story = {
  args: { label: 'Favorite fruit', helperText: 'We put one into every delivery.' },
};

export const WithError: Story = {
  args: { label: 'Favorite fruit', required: true, error: 'Please select a fruit.' },
};

export const Disabled: Story = {
  args: { label: 'Favorite fruit', disabled: true },
  // Needs no state, because a disabled Select never opens.
  render: (args) => <Select {...args} />,
};

/**
 * These options replace the fruits from the meta args entirely.
 */
export const CustomPlaceholder: Story = {
  args: {
    label: 'Country',
    placeholder: 'Choose a country…',
    options: [
      { value: 'de', label: 'Germany' },
      { value: 'fr', label: 'France' },
      { value: 'ie', label: 'Ireland' },
      { value: 'nl', label: 'Netherlands' },
    ],
  },
};
