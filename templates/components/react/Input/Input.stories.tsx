/*
 * Shows Input in Storybook, with a decorator that puts every story in a box 360px wide, or
 * narrower where space is short. Most stories are a set of args that the controls can change; the
 * two that compare several fields render them with fixed props. Values are given as defaultValue,
 * so the fields stay editable without a change handler.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Input } from './Input';

const meta: Meta<typeof Input> = {
  title: 'Components/Input',
  component: Input,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    type: { control: 'select', options: ['text', 'email', 'password', 'tel', 'url', 'search', 'number'] },
    disabled: { control: 'boolean' },
    readOnly: { control: 'boolean' },
    required: { control: 'boolean' },
    label: { control: 'text' },
    placeholder: { control: 'text' },
    error: { control: 'text' },
    helperText: { control: 'text' },
  },
  decorators: [(Story) => <div style={{ width: 360, maxWidth: '100%' }}>{Story()}</div>],
};

export default meta;
type Story = StoryObj<typeof Input>;

const column = { display: 'flex', flexDirection: 'column', gap: 16 } as const;

export const Default: Story = { args: { placeholder: 'Enter text…' } };

export const WithLabel: Story = { args: { label: 'Full name', placeholder: 'Ada Lovelace' } };

export const WithHelperText: Story = {
  args: {
    type: 'email',
    label: 'Email',
    placeholder: 'ada@example.com',
    helperText: 'We only write when something needs your attention.',
  },
};

/**
 * The error appears because the prop is set, not because the value was checked. It would also take
 * the place of a helper text.
 */
export const WithError: Story = {
  args: {
    type: 'email',
    label: 'Email',
    defaultValue: 'not-an-email',
    error: 'Enter an address such as ada@example.com.',
  },
};

/**
 * Input's markup adds no marker for a required field, so the helper text says it.
 */
export const Required: Story = { args: { label: 'Company', required: true, helperText: 'Required' } };

export const Disabled: Story = { args: { label: 'Plan', defaultValue: 'Team', disabled: true } };

/**
 * Unlike a disabled field, a read-only one can still take the focus and is sent with a form.
 */
export const ReadOnly: Story = { args: { label: 'Customer number', defaultValue: 'C-20481', readOnly: true } };

/**
 * Prefix and suffix stand beside the input and aren't part of its value: the price field holds 49,
 * without "$" or "USD".
 */
export const WithPrefixAndSuffix: Story = {
  render: () => (
    <div style={column}>
      <Input type="number" label="Price" defaultValue={49} prefix="$" suffix="USD" />
      <Input type="url" label="Website" placeholder="example.com" prefix="https://" />
    </div>
  ),
};

export const Types: Story = {
  render: () => (
    <div style={column}>
      <Input type="text" label="Text" placeholder="Anything" />
      <Input type="email" label="Email" placeholder="ada@example.com" />
      <Input type="password" label="Password" placeholder="At least 12 characters" />
      <Input type="search" label="Search" placeholder="Search projects" />
      <Input type="number" label="Number" placeholder="0" />
    </div>
  ),
};
