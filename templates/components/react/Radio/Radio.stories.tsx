/*
 * Shows Radio in Storybook, as single radios driven by args and as fixed groups. Radio keeps no
 * state, so the browser decides what is chosen, and radios that share a name exclude each other.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Radio } from './Radio';

const meta: Meta<typeof Radio> = {
  title: 'Components/Radio',
  component: Radio,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    disabled: { control: 'boolean' },
    label: { control: 'text' },
    error: { control: 'text' },
  },
};

export default meta;
type Story = StoryObj<typeof Radio>;

const column = { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 8 } as const;

/**
 * The single stories use different names, such as "delivery" and "delivery-checked", because the
 * docs page shows them in one document, where equal names would join them into one group.
 */
export const Default: Story = { args: { name: 'delivery', value: 'standard', label: 'Standard delivery' } };

export const Checked: Story = {
  args: { name: 'delivery-checked', value: 'express', label: 'Express delivery', defaultChecked: true },
};

export const WithError: Story = {
  args: { name: 'delivery-error', value: 'pickup', label: 'Pick up', error: 'Choose how you want to get it.' },
};

export const Disabled: Story = {
  render: () => (
    <div style={column}>
      <Radio disabled name="seats" value="window" label="Window seat" defaultChecked />
      <Radio disabled name="seats" value="aisle" label="Aisle seat" />
    </div>
  ),
};

/**
 * The legend names the fieldset, so assistive technology can announce the question with the
 * options. The zeros after the spread remove the browser's default fieldset frame and spacing.
 */
export const Group: Story = {
  render: () => (
    <fieldset style={{ ...column, margin: 0, padding: 0, border: 0 }}>
      <legend
        style={{
          marginBottom: 8,
          padding: 0,
          color: 'var(--color-on-surface)',
          fontFamily: 'var(--font-family-sans)',
          fontWeight: 'var(--font-weight-medium)',
        }}
      >
        Choose a plan
      </legend>
      <Radio name="plan" value="free" label="Free" defaultChecked />
      <Radio name="plan" value="team" label="Team" />
      <Radio name="plan" value="business" label="Business" />
      <Radio name="plan" value="enterprise" label="Enterprise (on request)" disabled />
    </fieldset>
  ),
};
