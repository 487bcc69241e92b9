/*
 * Shows the accordion in Storybook, one story for each named export. Stories about a single
 * accordion pass `args` to the component that `meta` names, while the two that compare sizes and
 * variants bring a `render` of their own. `sections` turns plain lists of titles and contents into
 * items and numbers their values by position. The stories' `defaultValue` refers to those numbers,
 * so reordering a list changes which section starts open.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import type { CSSProperties, ReactNode } from 'react';
import { Accordion, AccordionContent, AccordionItem, type AccordionProps, AccordionTrigger } from './Accordion';

/**
 * The controls declared here change a story's args, so they have no effect on stories whose
 * `render` takes none. The decorator centres each story in a column of at most 640 pixels.
 */
const meta: Meta<typeof Accordion> = {
  title: 'Components/Accordion',
  component: Accordion,
  tags: ['autodocs'],
  argTypes: {
    variant: { control: 'select', options: ['default', 'bordered'] },
    size: { control: 'select', options: ['sm', 'md', 'lg'] },
    allowMultiple: { control: 'boolean' },
    collapsible: { control: 'boolean' },
    disabled: { control: 'boolean' },
  },
  decorators: [(Story) => <div style={{ maxWidth: 640, marginInline: 'auto' }}>{Story()}</div>],
};

export default meta;
type Story = StoryObj<typeof Accordion>;

/**
 * Content may be any React node, which lets one story pass a list, a table and paragraphs where
 * the others pass text.
 */
interface Section {
  title: string;
  content: ReactNode;
  disabled?: boolean;
}

/** Sections with the values "item-1", "item-2" and so on. */
function sections(list: Section[], prefix = 'item') {
  return list.map(({ title, content, disabled }, index) => {
    // Counted from 1: the second entry gets "item-2", or "bordered-sm-2" with the prefix
    // "bordered-sm". The same string is the React key and the name that `defaultValue` has to use.
    const value = `${prefix}-${index + 1}`;
    return (
      <AccordionItem key={value} value={value} disabled={disabled}>
        <AccordionTrigger>{title}</AccordionTrigger>
        <AccordionContent>{content}</AccordionContent>
      </AccordionItem>
    );
  });
}

/**
 * One story opens "item-1" and "item-3" of this list, so it needs at least three entries.
 */
const shop: Section[] = [
  {
    title: 'Can I return what I ordered?',
    content: 'Yes, within 30 days. Use the label in the box, and we pay for the way back.',
  },
  {
    title: 'How long does shipping take?',
    content: 'Two to four working days. You get a link to follow the parcel as soon as it leaves.',
  },
  {
    title: 'Do you ship to other countries?',
    content: 'To most of Europe and North America. The checkout shows the price before you pay.',
  },
];

const help: Section[] = [
  { title: 'Getting started', content: 'Create a project, invite your team and add the first file.' },
  { title: 'Account settings', content: 'Change your name, your password and the mails that we send you.' },
  { title: 'Billing and payments', content: 'See your invoices, change your plan or add a card.' },
];

/**
 * `as const` keeps "column" a literal type. Widened to `string`, it would not fit the `style`
 * prop.
 */
const column = { display: 'flex', flexDirection: 'column', gap: 32 } as const;
const heading: CSSProperties = {
  margin: '0 0 8px',
  color: 'var(--color-on-surface-muted)',
  fontFamily: 'var(--font-family-sans)',
  fontSize: 'var(--font-size-sm)',
  fontWeight: 'var(--font-weight-medium)',
};

export const Default: Story = { args: { variant: 'default', size: 'md', children: sections(shop) } };

export const Bordered: Story = { args: { variant: 'bordered', size: 'md', children: sections(help) } };

/**
 * The values "item-1" and "item-2" occur in all three accordions. They don't clash, because each
 * accordion keeps its own open list and puts its own id into those of its parts.
 */
export const Sizes: Story = {
  render: () => (
    <div style={column}>
      {(
        [
          ['sm', 'Small'],
          ['md', 'Medium (Default)'],
          ['lg', 'Large'],
        ] as const
      ).map(([size, title]) => (
        <div key={size}>
          <h3 style={heading}>{title}</h3>
          <Accordion size={size}>{sections(shop.slice(0, 2))}</Accordion>
        </div>
      ))}
    </div>
  ),
};

/**
 * Two variants by three sizes give six accordions, the default ones first. The pair makes both the
 * key and the prefix, as in "default-sm-1".
 */
export const AllVariantsAndSizes: Story = {
  render: () => (
    <div style={column}>
      {(['default', 'bordered'] as const).flatMap((variant) =>
        (['sm', 'md', 'lg'] as const).map((size) => (
          <Accordion key={`${variant}-${size}`} variant={variant} size={size}>
            {sections(help.slice(0, 2), `${variant}-${size}`)}
          </Accordion>
        )),
      )}
    </div>
  ),
};

export const AllowMultiple: Story = {
  args: { allowMultiple: true, defaultValue: ['item-1', 'item-3'], children: sections(shop) },
};

/**
 * `collapsible: false` only keeps an open section from closing. It opens none by itself, hence the
 * `defaultValue`.
 */
export const NotCollapsible: Story = {
  args: { collapsible: false, defaultValue: ['item-1'], children: sections(help) },
};

export const DefaultOpen: Story = { args: { defaultValue: ['item-2'], children: sections(shop) } };

export const Disabled: Story = { args: { disabled: true, children: sections(help.slice(0, 2)) } };

/**
 * Disables index 1, which is "item-2". Each section is copied, since other stories share the
 * `help` list.
 */
export const DisabledIndividualItem: Story = {
  args: { children: sections(help.map((section, index) => ({ ...section, disabled: index === 1 }))) },
};

const specifications = [
  ['Weight', '1.2 kg'],
  ['Size', '38 × 24 × 12 cm'],
  ['Material', 'Recycled canvas'],
] as const;

/**
 * Stars must be whole numbers from 0 to 5: the row is filled up with `5 - stars` empty ones, and
 * `repeat` throws on a negative count. Four stars give "★★★★☆".
 */
const reviews = [
  { name: 'Maya', stars: 5, text: 'Three winters on the bike and still dry inside.' },
  { name: 'Jonas', stars: 4, text: 'Just right for a laptop. I wish it came in green.' },
];

/**
 * Undoes the bold and centred text that browsers give to `th`, so that both columns line up.
 */
const cell: CSSProperties = { padding: '4px 24px 4px 0', fontWeight: 'inherit', textAlign: 'left' };

export const WithRichContent: Story = {
  args: {
    variant: 'bordered',
    defaultValue: ['item-1'],
    children: sections([
      {
        title: 'What is in the box',
        content: (
          <ul style={{ margin: 0, paddingLeft: 20 }}>
            <li>The bag</li>
            <li>A shoulder strap</li>
            <li>A patch, for the day you need one</li>
          </ul>
        ),
      },
      {
        title: 'Specifications',
        content: (
          <table style={{ borderCollapse: 'collapse' }}>
            <tbody>
              {specifications.map(([name, value]) => (
                <tr key={name}>
                  <th scope="row" style={{ ...cell, color: 'var(--color-on-surface-muted)' }}>
                    {name}
                  </th>
                  <td style={cell}>{value}</td>
                </tr>
              ))}
            </tbody>
          </table>
        ),
      },
      {
        title: 'Reviews',
        content: reviews.map(({ name, stars, text }) => (
          <p key={name} style={{ margin: '0 0 8px' }}>
            <strong>{name}</strong>{' '}
            <span role="img" aria-label={`${stars} out of 5 stars`}>
              {'★'.repeat(stars) + '☆'.repeat(5 - stars)}
            </span>
            <br />
            {text}
          </p>
        )),
      },
    ] satisfies Section[]),
  } satisfies AccordionProps,
};
