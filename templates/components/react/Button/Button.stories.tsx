/*
 * Shows Button in Storybook, where the default export describes the component and each named
 * export is a story. Only Default is built from args, so the controls panel changes it; the other
 * stories use render functions that take no args and keep their fixed props. Those stories lay
 * their buttons out with two shared style objects, one for wrapping rows and one for columns.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Button } from './Button';

/**
 * The option lists repeat Button's prop unions by hand, so a new variant or size has to be added
 * here too before the controls offer it.
 */
const meta: Meta<typeof Button> = {
  title: 'Components/Button',
  component: Button,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    variant: { control: 'select', options: ['primary', 'secondary', 'danger', 'ghost'] },
    size: { control: 'select', options: ['sm', 'md', 'lg'] },
    type: { control: 'select', options: ['button', 'submit', 'reset'] },
    disabled: { control: 'boolean' },
    rounded: { control: 'boolean' },
    fullWidth: { control: 'boolean' },
  },
};

export default meta;
type Story = StoryObj<typeof Button>;

/**
 * Without "as const", flexWrap and flexDirection would widen to string, which React's style type
 * rejects.
 */
const row = { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8 } as const;
const column = { display: 'flex', flexDirection: 'column', gap: 16 } as const;

/**
 * Passes neither variant nor size, so Button falls back to primary and md.
 */
export const Default: Story = { args: { children: 'Save changes' } };

export const Variants: Story = {
  render: () => (
    <div style={row}>
      <Button variant="primary">Primary</Button>
      <Button variant="secondary">Secondary</Button>
      <Button variant="danger">Danger</Button>
      <Button variant="ghost">Ghost</Button>
    </div>
  ),
};

export const Sizes: Story = {
  render: () => (
    <div style={row}>
      <Button size="sm">Small</Button>
      <Button size="md">Medium</Button>
      <Button size="lg">Large</Button>
    </div>
  ),
};

/**
 * Four variants by three sizes give twelve buttons. "as const" keeps the array items as literals
 * that fit Button's props.
 */
export const AllVariantsAndSizes: Story = {
  render: () => (
    <div style={column}>
      {(['primary', 'secondary', 'danger', 'ghost'] as const).map((variant) => (
        <div key={variant} style={row}>
          {(['sm', 'md', 'lg'] as const).map((size) => (
            <Button key={size} variant={variant} size={size}>
              {variant}
            </Button>
          ))}
        </div>
      ))}
    </div>
  ),
};

export const Disabled: Story = {
  render: () => (
    <div style={row}>
      <Button disabled variant="primary">
        Primary
      </Button>
      <Button disabled variant="secondary">
        Secondary
      </Button>
      <Button disabled variant="danger">
        Danger
      </Button>
      <Button disabled variant="ghost">
        Ghost
      </Button>
    </div>
  ),
};

export const Rounded: Story = {
  render: () => (
    <div style={row}>
      <Button rounded variant="primary">
        Primary
      </Button>
      <Button rounded variant="secondary">
        Secondary
      </Button>
      <Button rounded variant="danger">
        Danger
      </Button>
    </div>
  ),
};

/**
 * The gap after the spread overrides the column's, giving 8 instead of 16.
 */
export const FullWidth: Story = {
  render: () => (
    <div style={{ ...column, gap: 8, width: 300, maxWidth: '100%' }}>
      <Button fullWidth>Create account</Button>
      <Button fullWidth variant="secondary">
        Sign in
      </Button>
    </div>
  ),
};
