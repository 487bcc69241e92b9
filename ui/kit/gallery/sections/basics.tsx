/*
 * Shows the kit's smallest parts, from buttons and badges to progress bars and placeholders,
 * across their sizes, variants and states. Section holds the short examples inline and hands the
 * longer ones to components further down, passing on the inverted flag that each specimen
 * supplies. Two of those components keep state: Buttons plays a publishing action that ends by
 * itself, and ProgressBars steps through a plan. The rest is fixed markup, mostly made by mapping
 * over lists of sizes or variants.
 */
import {
  ArrowRight,
  Check,
  CircleAlert,
  Component,
  GitBranch,
  Palette,
  Plus,
  RefreshCw,
  Trash2,
  X,
} from 'lucide-react';
import { useEffect, useState } from 'react';
import { Badge, Button, Heading, Icon, Label, LongName, ProgressBar, Skeleton, Spinner } from '../../kit.ts';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'Basics';
export const id = 'basics';

/**
 * The const assertion keeps the three words as literal types, so they fit the size props and can
 * be compared with 'medium' below. Icon, Label and Spinner share this list; parts with other sizes
 * spell out their own.
 */
const SIZES = ['small', 'medium', 'large'] as const;

/**
 * Examples that need hooks are components of their own, since a render function passed to a
 * specimen is no place for state. Icon, LongName and Skeleton ignore the flag and look the same
 * whatever it is.
 */
export function Section() {
  // Some examples vary one more prop along with the size. Only the medium label is optional, and
  // only the medium spinner announces itself, so three spinners side by side do not all speak the
  // same words. The two long names share everything but their ends, and the 180 pixel box is there
  // to force them to be shortened; a wider one would no longer show the effect.
  return (
    <>
      <Specimen name="Button" note="The size small is the studio’s own; the others are for pages with air.">
        {(inverted) => <Buttons inverted={inverted} />}
      </Specimen>
      <Specimen name="Icon" note="Decorative unless it has a label.">
        {() => (
          <>
            <Row label="Sizes">
              {SIZES.map((size) => (
                <Icon key={size} icon={Component} size={size} />
              ))}
            </Row>
            <Row label="Tones">
              {(['inherit', 'muted', 'primary', 'success', 'warning', 'error', 'info'] as const).map((tone) => (
                <Icon key={tone} icon={Palette} size="large" tone={tone} aria-label={`Palette, ${tone}`} />
              ))}
            </Row>
          </>
        )}
      </Specimen>
      <Specimen name="Badge" note="A short state or a count.">
        {(inverted) => <Badges inverted={inverted} />}
      </Specimen>
      <Specimen name="Heading" layout="stacked">
        {(inverted) => <Headings inverted={inverted} />}
      </Specimen>
      <Specimen name="LongName" note="Without room for all of it, the middle goes: variants differ at their ends.">
        {() => (
          <div style={{ width: 180 }}>
            {['Card', 'NavigationItemWithLeadingIcon', 'NavigationItemWithTrailingIcon'].map((name) => (
              <LongName key={name} text={name} />
            ))}
          </div>
        )}
      </Specimen>
      <Specimen name="Label">
        {(inverted) => (
          <Row>
            {SIZES.map((size) => (
              <Label key={size} size={size} inverted={inverted} optional={size === 'medium'}>
                Token description
              </Label>
            ))}
          </Row>
        )}
      </Specimen>
      <Specimen name="Spinner" note="Says what is loading, unless another element does.">
        {(inverted) => (
          <Row>
            {SIZES.map((size) => (
              <Spinner
                key={size}
                size={size}
                inverted={inverted}
                label="Building tokens"
                announce={size === 'medium'}
              />
            ))}
          </Row>
        )}
      </Specimen>
      <Specimen name="ProgressBar" note="By percentage, by steps, or without an end in sight.">
        {(inverted) => <ProgressBars inverted={inverted} />}
      </Specimen>
      <Specimen name="Skeleton" note="Holds the place of what is still loading.">
        {() => (
          <>
            <div style={{ display: 'grid', gridTemplateColumns: 'auto 1fr', gap: 'var(--spacing-md)' }}>
              <Skeleton variant="avatar" />
              <Skeleton />
            </div>
            <Skeleton variant="media" />
            <p style={{ margin: 0 }}>
              Last published by <Skeleton sizing="text-match" lines={1} width={96} /> from the release branch
            </p>
          </>
        )}
      </Specimen>
    </>
  );
}

/**
 * Most buttons here do nothing when pressed; only Publish has a handler. Icon-only buttons have no
 * text, so each gets an aria-label, and the variant is part of it to tell the four apart.
 */
function Buttons({ inverted }: { inverted: boolean }) {
  // Drives both the loading look and the label of the Publish button. The button labelled
  // Installing does not use it and stays loading for good.
  const [publishing, setPublishing] = useState(false);
  // Stands in for real work: a click sets the flag, this effect starts a timer, and the timer
  // clears the flag again. Clicking once more while it is set changes no state, so the effect does
  // not run again and the wait is not prolonged.
  useEffect(() => {
    // The effect also runs on mount and after the flag falls back to false. Without this exit,
    // both would start a timer that has nothing to end.
    if (!publishing) return;
    // 2400 milliseconds, long enough to see the loading state before the label returns to Publish.
    const timer = setTimeout(() => setPublishing(false), 2400);
    // Runs when the flag changes or the component goes away. Leaving the section in the middle of
    // publishing therefore leaves no timer behind to set state on a component that is gone.
    return () => clearTimeout(timer);
  }, [publishing]);
  return (
    <>
      <Row label="Variants">
        <Button size="small" inverted={inverted} leadingIcon={<Icon icon={Plus} />}>
          New token
        </Button>
        <Button size="small" variant="secondary" inverted={inverted}>
          Preview
        </Button>
        <Button size="small" variant="tertiary" inverted={inverted}>
          Compare
        </Button>
        <Button size="small" variant="ghost" inverted={inverted}>
          Dismiss
        </Button>
        <Button size="small" variant="danger" inverted={inverted} leadingIcon={<Icon icon={Trash2} />}>
          Delete brand
        </Button>
      </Row>
      <Row label="Icon only">
        {(['primary', 'secondary', 'tertiary', 'ghost'] as const).map((variant) => (
          <Button
            key={variant}
            size="small"
            variant={variant}
            inverted={inverted}
            leadingIcon={<Icon icon={RefreshCw} />}
            aria-label={`Refresh (${variant})`}
          />
        ))}
      </Row>
      <Row label="Disabled and loading">
        <Button size="small" inverted={inverted} disabled>
          Approve
        </Button>
        <Button size="small" variant="secondary" inverted={inverted} disabled>
          Reject
        </Button>
        <Button size="small" variant="tertiary" inverted={inverted} href="#releases" disabled>
          Open release
        </Button>
        <Button
          size="small"
          inverted={inverted}
          loading={publishing}
          leadingIcon={<Icon icon={GitBranch} />}
          onClick={() => setPublishing(true)}
        >
          {publishing ? 'Publishing…' : 'Publish'}
        </Button>
        <Button size="small" variant="secondary" inverted={inverted} loading>
          Installing…
        </Button>
      </Row>
      <Row label="Medium and large">
        <Button inverted={inverted} trailingIcon={<Icon icon={ArrowRight} />}>
          Create design system
        </Button>
        <Button variant="secondary" inverted={inverted}>
          Open project
        </Button>
        <Button size="large" inverted={inverted} href="#basics">
          Get started
        </Button>
      </Row>
      <Row label="Full width" direction="column">
        <Button variant="secondary" inverted={inverted} fullWidth>
          Connect a library
        </Button>
      </Row>
    </>
  );
}

/**
 * Every entry names an icon, even if it is undefined, so that Badges can destructure the same
 * three properties from each one. The variants also serve as React keys and must stay unique.
 */
const BADGES = [
  { variant: 'neutral', text: 'Draft', icon: undefined },
  { variant: 'info', text: 'In review', icon: GitBranch },
  { variant: 'success', text: 'Published', icon: Check },
  { variant: 'warning', text: 'Outdated', icon: CircleAlert },
  { variant: 'error', text: 'Failed', icon: X },
] as const;

/**
 * Six rows, one for each size, with the five states and a count in each, so 36 badges in all. The
 * icon is left out in two cases: the entry has none, as with Draft, or the size is xx-small. The
 * count passes no variant and shows the badge's default.
 */
function Badges({ inverted }: { inverted: boolean }) {
  return (
    <>
      {(['xx-small', 'extra-small', 'small', 'medium', 'large', 'extra-large'] as const).map((size) => (
        <Row key={size} label={size}>
          {BADGES.map(({ variant, text, icon }) => (
            <Badge
              key={variant}
              size={size}
              variant={variant}
              inverted={inverted}
              leadingIcon={icon && size !== 'xx-small' ? <Icon icon={icon} /> : undefined}
            >
              {text}
            </Badge>
          ))}
          <Badge size={size} inverted={inverted}>
            12
          </Badge>
        </Row>
      ))}
    </>
  );
}

/**
 * All five headings keep the level h4 while the size changes, so even the display size does not
 * rise above its neighbours in the outline of the page.
 */
function Headings({ inverted }: { inverted: boolean }) {
  // Used by the first four headings. The last one asks for the accent tone on either surface.
  const tone = inverted ? 'inverse' : 'default';
  return (
    <>
      <Heading level="h4" size="display" tone={tone}>
        One source for <Heading.Accent>every brand</Heading.Accent>
      </Heading>
      <Heading level="h4" size="hero" tone={tone}>
        Tokens that travel with your code
      </Heading>
      <Heading level="h4" size="section" tone={tone}>
        What changed since the last release
      </Heading>
      <Heading level="h4" size="subsection" tone={tone}>
        Review the agent’s plan
      </Heading>
      <Heading level="h4" size="subsection" tone="accent" align="center">
        Ready to publish
      </Heading>
    </>
  );
}

/**
 * The first two bars follow the button and show the same steps in two sizes; the others are fixed,
 * two by percentage and one without any value.
 */
function ProgressBars({ inverted }: { inverted: boolean }) {
  // Starts partway, at 2 of 5, so that the bars show progress before anyone presses the button.
  // The button adds one and wraps at 6, which is the total plus one: 2, 3, 4, 5, then 0. Both ends
  // are thus reached, empty as well as complete.
  const [done, setDone] = useState(2);
  // Common to the two bars that count steps. The total of 5 is repeated in the test for the
  // success tone and, plus one, in the button's modulus. With a total of 7 they would have to
  // become 7 and 8, or the bars would never turn green at the end or would wrap too early.
  const shared = { inverted, total: 5, completed: done };
  return (
    <>
      <Row direction="column">
        <ProgressBar {...shared} size="small" label="Plan" />
        <ProgressBar {...shared} label="Plan" tone={done === 5 ? 'success' : 'neutral'} />
        <ProgressBar inverted={inverted} size="large" value={64} tone="warning" label="Disk space used" />
        <ProgressBar inverted={inverted} value={38} tone="error" label="Icon import" />
        <ProgressBar inverted={inverted} indeterminate label="Starting Storybook" />
      </Row>
      <Row>
        <Button size="small" variant="secondary" inverted={inverted} onClick={() => setDone((done + 1) % 6)}>
          Next step
        </Button>
      </Row>
    </>
  );
}
