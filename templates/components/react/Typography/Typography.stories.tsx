/*
 * Shows the Typography component in Storybook, one story for each look or property worth seeing.
 * The default export holds what the stories share: the component, its controls and a centered
 * layout. Stories with `args` hand these to the component, so the controls change them. Those with
 * a `render` of their own take no arguments and stay as written, whatever the controls say.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Typography } from './Typography';

/**
 * The variants are listed by hand and must follow `TypographyVariant`; one missing here can't be
 * chosen in the controls. Clearing the text of `as` brings back the variant's default element,
 * since the component treats an empty string as none.
 */
const meta: Meta<typeof Typography> = {
  title: 'Components/Typography',
  component: Typography,
  tags: ['autodocs'],
  parameters: { layout: 'centered' },
  argTypes: {
    variant: {
      control: 'select',
      options: ['display', 'heading', 'title', 'heading-sm', 'body-lg', 'body', 'body-sm', 'caption', 'label', 'code'],
    },
    color: { control: 'select', options: ['default', 'muted'] },
    as: { control: 'text' },
  },
};

export default meta;
type Story = StoryObj<typeof Typography>;

/**
 * Without `as const`, `flexDirection` would widen to `string`, which the `style` property doesn't
 * accept.
 */
const column = { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 16 } as const;

/**
 * With neither variant nor color given, this becomes a `p` with the classes "typography
 * typography--body typography--default".
 */
export const Default: Story = { args: { children: 'The quick brown fox jumps over the lazy dog.' } };

export const Specimen: Story = {
  render: () => (
    <div style={column}>
      <Typography variant="display">Display: a calm start</Typography>
      <Typography variant="heading">Heading: what this page is about</Typography>
      <Typography variant="title">Title: one part of it</Typography>
      <Typography variant="heading-sm">Heading small: a part of that part</Typography>
      <Typography variant="body-lg">Body large: the paragraph that introduces the rest.</Typography>
      <Typography variant="body">Body: the text that people come to read.</Typography>
      <Typography variant="body-sm">Body small: notes that stay out of the way.</Typography>
      <Typography variant="caption">Caption: what a picture shows</Typography>
      <Typography variant="label">Label: the name of a field</Typography>
      <Typography variant="code">Code: const answer = 42;</Typography>
    </div>
  ),
};

export const Display: Story = { args: { variant: 'display', children: 'Design with ease' } };

export const Heading: Story = { args: { variant: 'heading', children: 'Your workspace' } };

export const Title: Story = { args: { variant: 'title', children: 'Recent projects' } };

export const HeadingSmall: Story = { args: { variant: 'heading-sm', children: 'Shared with you' } };

export const BodySizes: Story = {
  render: () => (
    <div style={column}>
      <Typography variant="body-lg">Body large introduces a page or an article.</Typography>
      <Typography variant="body">Body is for everything that people read at length.</Typography>
      <Typography variant="body-sm">Body small is for hints, tables and dense panels.</Typography>
    </div>
  ),
};

export const Caption: Story = { args: { variant: 'caption', children: 'Photographed at dawn, facing north' } };

/**
 * Renders a `span`; a real form label needs `as="label"` with `htmlFor`.
 */
export const Label: Story = { args: { variant: 'label', children: 'Email address' } };

export const Code: Story = { args: { variant: 'code', children: 'npm install @acme/design-system' } };

/**
 * `gap` has to follow the spread, or the 16 of `column` would win over 8.
 */
export const MutedColor: Story = {
  render: () => (
    <div style={{ ...column, gap: 8 }}>
      <Typography>Default is the color of most text.</Typography>
      <Typography color="muted">Muted steps back behind it.</Typography>
    </div>
  ),
};

/**
 * `as` changes the element only: the first is a `p` that keeps the class `typography--heading`.
 */
export const CustomElement: Story = {
  render: () => (
    <div style={{ ...column, gap: 8 }}>
      <Typography variant="heading" as="p">
        A paragraph that looks like a heading
      </Typography>
      <Typography as="span">Inline text that looks like a paragraph</Typography>
    </div>
  ),
};
