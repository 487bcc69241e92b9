/*
 * Shows the badge in Storybook, one story for each named export. Only the first passes `args`, so
 * the controls act on it, while the others render fixed rows that compare one trait at a time.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Badge } from './Badge';

const meta: Meta<typeof Badge> = {
  title: 'Components/Badge',
  component: Badge,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    variant: { control: 'select', options: ['default', 'primary', 'success', 'warning', 'error', 'info'] },
    size: { control: 'select', options: ['sm', 'md', 'lg'] },
    rounded: { control: 'boolean' },
    dot: { control: 'boolean' },
    invisible: { control: 'boolean' },
    count: { control: 'number' },
    max: { control: 'number' },
  },
};

export default meta;
type Story = StoryObj<typeof Badge>;

/**
 * Shared by the stories that show several badges. `as const` keeps "wrap" a literal type, which
 * the `style` prop asks for.
 */
const row = { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8 } as const;

export const Default: Story = { args: { children: 'Badge' } };

export const Variants: Story = {
  render: () => (
    <div style={row}>
      <Badge>Default</Badge>
      <Badge variant="primary">Primary</Badge>
      <Badge variant="success">Success</Badge>
      <Badge variant="warning">Warning</Badge>
      <Badge variant="error">Error</Badge>
      <Badge variant="info">Info</Badge>
    </div>
  ),
};

export const Sizes: Story = {
  render: () => (
    <div style={row}>
      <Badge size="sm">Small</Badge>
      <Badge size="md">Medium</Badge>
      <Badge size="lg">Large</Badge>
    </div>
  ),
};

export const OutlineStyle: Story = {
  render: () => (
    <div style={row}>
      <Badge appearance="outline">Default</Badge>
      <Badge appearance="outline" variant="primary">
        Primary
      </Badge>
      <Badge appearance="outline" variant="success">
        Success
      </Badge>
      <Badge appearance="outline" variant="error">
        Error
      </Badge>
    </div>
  ),
};

export const Rounded: Story = {
  render: () => (
    <div style={row}>
      <Badge rounded>New</Badge>
      <Badge rounded variant="success">
        Online
      </Badge>
      <Badge rounded variant="error">
        Offline
      </Badge>
    </div>
  ),
};

/**
 * A count is cut only above its `max`: 5 and 42 appear as they are, and 150 with a `max` of 99
 * appears as "99+".
 */
export const WithCount: Story = {
  render: () => (
    <div style={row}>
      <Badge count={5} />
      <Badge variant="error" count={42} />
      <Badge variant="warning" count={150} max={99} />
    </div>
  ),
};

/**
 * With `dot` the badge leaves out its children and count, so the variant's class is all that tells
 * these apart.
 */
export const Dot: Story = {
  render: () => (
    <div style={row}>
      <Badge dot />
      <Badge dot variant="success" />
      <Badge dot variant="warning" />
      <Badge dot variant="error" />
      <Badge dot variant="info" />
    </div>
  ),
};

export const DotSizes: Story = {
  render: () => (
    <div style={row}>
      <Badge dot variant="error" size="sm" />
      <Badge dot variant="error" size="md" />
      <Badge dot variant="error" size="lg" />
    </div>
  ),
};

/**
 * The neighbours make the gap visible: the hidden badge is still rendered between them, with a
 * class that hides it and `aria-hidden` for screen readers.
 */
export const Invisible: Story = {
  render: () => (
    <div style={row}>
      <Badge>Before</Badge>
      <Badge invisible>Invisible</Badge>
      <Badge>After</Badge>
    </div>
  ),
};
