/*
 * Shows Card in Storybook with sample media defined once and reused by the stories. Stories about
 * a single card pass args and spread a shared frame that centres them at a fixed width, so the
 * controls change them. Stories that compare several cards render a responsive grid with fixed
 * props and take no args.
 */
import type { Meta, StoryObj } from '@storybook/react-vite';
import { Card } from './Card';

const meta: Meta<typeof Card> = {
  title: 'Components/Card',
  component: Card,
  tags: ['autodocs'],
  argTypes: {
    variant: { control: 'select', options: ['default', 'elevated', 'outlined'] },
    size: { control: 'select', options: ['sm', 'md', 'lg'] },
    aspectRatio: { control: 'select', options: ['16/9', '4/3', '1/1', 'none'] },
  },
};

export default meta;
type Story = StoryObj<typeof Card>;

/**
 * With "slice" the drawing covers its viewport and is cropped where the proportions differ,
 * instead of leaving bars. Its own shape is 1200 by 900, which is 4 to 3.
 */
const landscape = `
<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1200 900" preserveAspectRatio="xMidYMid slice">
  <linearGradient id="sky" x2="0" y2="1"><stop stop-color="#c6d8fe"/><stop offset=".7" stop-color="#feede2"/></linearGradient>
  <path fill="url(#sky)" d="M0 0h1200v900H0z"/>
  <circle cx="840" cy="330" r="64" fill="#fff" opacity=".85"/>
  <path fill="#b4ccff" d="M0 560l190-150 130 90 200-210 210 200 140-110 330 230v290H0z"/>
  <path fill="#8db1ff" d="M0 640l240-130 180 110 230-190 250 200 300-110v380H0z"/>
  <path fill="#6695ff" d="M0 740l320-120 260 110 280-90 340 120v140H0z"/>
</svg>`;
/**
 * The encoding is needed because the drawing contains "#", in colours and in url(#sky), which
 * would start the fragment of a data URL and cut the image off. "#fff" becomes "%23fff".
 */
const imageAddress = `data:image/svg+xml,${encodeURIComponent(landscape)}`;
const videoAddress = 'https://interactive-examples.mdn.mozilla.net/media/cc0-videos/flower.mp4';

/**
 * One element can serve many cards, since a React element is only a description and each place it
 * is rendered gets its own DOM node.
 */
const image = <img src={imageAddress} alt="Mountain landscape" />;
/**
 * With preload set to "none" the browser is asked to fetch nothing of the film before playback, so
 * the poster stands in for it.
 */
const video = <video src={videoAddress} poster={imageAddress} preload="none" controls muted />;

/**
 * As many columns as fit, each at least 300px: a 1000px container holds three of about 317px, as 3
 * × 300 plus two gaps of 24 is 948. The inner min() lets a column shrink below 300px in a narrower
 * container instead of overflowing. Aligning to the start keeps cards at their own height.
 */
const grid = {
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fit, minmax(min(300px, 100%), 1fr))',
  alignItems: 'start',
  gap: 24,
};
/**
 * Spread last into a story, so it would replace decorators or parameters set earlier in that
 * story.
 */
const single: Pick<Story, 'decorators' | 'parameters'> = {
  decorators: (Story) => <div style={{ width: 360, maxWidth: '100%' }}>{Story()}</div>,
  parameters: { layout: 'centered' },
};

export const Default: Story = {
  args: {
    media: image,
    kicker: 'Weekend trip',
    title: 'Three days in the mountains',
    body: 'Quiet trails, a hut with a view and a lake that is warmer than it looks.',
    cta: { text: 'Plan this trip', onClick: () => alert('Planning…') },
  },
  ...single,
};

export const Variants: Story = {
  render: () => (
    <div style={grid}>
      {(['default', 'elevated', 'outlined'] as const).map((variant) => (
        <Card
          key={variant}
          variant={variant}
          media={image}
          kicker="Variant"
          title={`A card that is ${variant}`}
          body="The same content on a different kind of paper."
        />
      ))}
    </div>
  ),
};

export const Sizes: Story = {
  render: () => (
    <div style={grid}>
      {(['sm', 'md', 'lg'] as const).map((size) => (
        <Card
          key={size}
          size={size}
          media={image}
          kicker={`Size ${size}`}
          title="Room to breathe"
          body="The size sets the space around the content and the size of the button."
          cta={{ text: 'Read more', variant: 'secondary' }}
        />
      ))}
    </div>
  ),
};

/**
 * The ratio doubles as the title: "16/9" is shown as "16 to 9".
 */
export const AspectRatios: Story = {
  render: () => (
    <div style={grid}>
      {(['16/9', '4/3', '1/1'] as const).map((aspectRatio) => (
        <Card
          key={aspectRatio}
          aspectRatio={aspectRatio}
          media={image}
          title={aspectRatio.replace('/', ' to ')}
          body="The picture fills the box and is cut where it has to be."
        />
      ))}
    </div>
  ),
};

export const WithVideo: Story = {
  args: {
    media: video,
    kicker: 'Two minutes',
    title: 'How a flower opens',
    body: 'A film in which very little happens, slowly.',
    cta: { text: 'See all films', variant: 'primary' },
  },
  ...single,
};

export const WithoutMedia: Story = {
  args: {
    kicker: 'Release notes',
    title: 'Faster search, fewer clicks',
    body: 'Results now appear while you type, and the last five searches are one key away.',
    cta: { text: 'What else is new' },
  },
  ...single,
};

/**
 * Only the title is a link here, not the whole card. With neither cta nor footer, Card renders no
 * footer element.
 */
export const WithLink: Story = {
  args: {
    media: image,
    title: 'The title is a link',
    body: 'Point at it, or reach it with the Tab key.',
    href: '#',
  },
  ...single,
};

/**
 * None of these has an address, so each call to action is rendered as a Button rather than a link.
 */
export const CTAVariants: Story = {
  render: () => (
    <div style={grid}>
      {(['primary', 'secondary', 'ghost'] as const).map((variant) => (
        <Card
          key={variant}
          title={`A ${variant} call to action`}
          body="One card, one thing to do next."
          cta={{ text: 'Continue', variant }}
        />
      ))}
    </div>
  ),
};

/**
 * The footer is free markup, so Card doesn't pass its size on to it and the button names its own
 * size class. Button's stylesheet is loaded all the same, because Card imports Button.
 */
export const CustomFooter: Story = {
  args: {
    media: image,
    title: 'Hut for two',
    body: 'One night with breakfast, from May to October.',
    footer: (
      <>
        <span style={{ color: 'var(--color-on-surface-muted)' }}>$120</span>
        <button type="button" className="button button--secondary button--sm" style={{ marginInlineStart: 'auto' }}>
          Add to cart
        </button>
      </>
    ),
  },
  ...single,
};

export const MinimalCard: Story = {
  args: {
    variant: 'outlined',
    title: 'Just the words',
    body: 'A title and a sentence are often enough.',
  },
  ...single,
};

export const AllSizesElevated: Story = {
  render: () => (
    <div style={grid}>
      {(['sm', 'md', 'lg'] as const).map((size) => (
        <Card
          key={size}
          variant="elevated"
          size={size}
          media={image}
          title={`Elevated, ${size}`}
          body="It rises a little when you point at it."
          cta={{ text: 'Open' }}
        />
      ))}
    </div>
  ),
};
