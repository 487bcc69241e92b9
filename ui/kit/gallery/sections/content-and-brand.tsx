/*
 * Shows the brand's logo and the parts that carry content, such as cards, empty states, accordions
 * and bands. Section passes the inverted flag of each specimen on, but not always as it comes: the
 * logo and the cards take the name of a surface, so the flag is translated for them. The short
 * examples are written inline, the longer ones in components below. Nothing here keeps state or
 * handles events; accordions and the image comparison get a starting position and manage the rest
 * themselves.
 */
import './content-and-brand.css';
import { Component, Layers, Palette, Plus, Search, Type } from 'lucide-react';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  AccordionTrigger,
  Avatar,
  Badge,
  Band,
  Blockquote,
  Button,
  Card,
  EmptyState,
  Heading,
  Icon,
  ImageComparison,
  Logo,
  PaneTitle,
} from '../../kit.ts';
import after from '../pictures/plan-card-after.svg';
import before from '../pictures/plan-card-before.svg';
import portrait from '../pictures/portrait.svg';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'Content and brand';
export const id = 'content-and-brand';

/**
 * The accordion and the pane title are drawn without regard to the flag, so their render functions
 * take no argument.
 */
export function Section() {
  // The image comparison starts at 30 on the inverted surface and at 56 otherwise, so the divider
  // can be seen in two places. Its two pictures each have their own alternative text, because they
  // show different versions of the same card. The logo example receives 'dark' or 'light' in place
  // of the boolean.
  return (
    <>
      <Specimen name="Logo" note="The wordmark introduces; the mark alone signs.">
        {(inverted) => <Logos surface={inverted ? 'dark' : 'light'} />}
      </Specimen>
      <Specimen name="Card" note="One subject, its state and what can be done with it." layout="stacked">
        {(inverted) => <Cards inverted={inverted} />}
      </Specimen>
      <Specimen name="EmptyState" note="Says what belongs here and how it gets here.">
        {(inverted) => <EmptyStates inverted={inverted} />}
      </Specimen>
      <Specimen name="Accordion" note="Reference that most readers skip. One panel is open at a time.">
        {() => <Accordions />}
      </Specimen>
      <Specimen name="Avatar" note="The image, else the initials, else the sign for a person.">
        {(inverted) => <Avatars inverted={inverted} />}
      </Specimen>
      <Specimen name="PaneTitle">{() => <PaneTitle name="Button" detail="With leading icon" />}</Specimen>
      <Specimen name="ImageComparison" note="Drag anywhere, or use the arrow keys.">
        {(inverted) => (
          <ImageComparison
            beforeSrc={before}
            beforeAlt="The plan card with one-off colours and spacing"
            afterSrc={after}
            afterAlt="The plan card built from the system's tokens"
            defaultPosition={inverted ? 30 : 56}
          />
        )}
      </Specimen>
      <Specimen name="Blockquote">
        {(inverted) => (
          <Blockquote
            authorName="Ines Carvalho"
            authorRole="Design systems lead, Nordlicht"
            avatarSrc={portrait}
            inverted={inverted}
          >
            We stopped asking which blue was the right one. There is one, and it has a name.
          </Blockquote>
        )}
      </Specimen>
      <Specimen name="Band" note="Sets a statement apart from the page." layout="stacked">
        {(inverted) => <Bands inverted={inverted} />}
      </Specimen>
    </>
  );
}

/**
 * Takes the surface that the logo stands on, not a colour for the logo. All three logos get the
 * same surface; the two marks differ only in treatment, the first keeping its default and the
 * second being monochrome.
 */
function Logos({ surface }: { surface: 'light' | 'dark' }) {
  return (
    <>
      <Row label="Wordmark">
        <Logo surface={surface} />
      </Row>
      <Row label="Mark, in colour and in one ink">
        <Logo mark="icon" surface={surface} />
        <Logo mark="icon" surface={surface} treatment="monochrome" />
      </Row>
    </>
  );
}

/**
 * The first two cards move between the raised and the inverted surface with the flag. The third is
 * subtle on both and holds no button or badge that would need the flag.
 */
function Cards({ inverted }: { inverted: boolean }) {
  // The buttons and badges inside a card get the flag themselves, so a new one has to be given it
  // as well; nothing here shows the card handing it down. The cards also differ in which parts
  // they use: only the first has a kicker and an accent on top, and the last has no footer and
  // takes compact padding.
  return (
    <div className="card-examples">
      <Card surface={inverted ? 'inverted' : 'raised'} kicker="Foundations" topAccent="primary">
        <Card.Header>
          <Heading level="h4" size="subsection">
            Colour tokens
          </Heading>
        </Card.Header>
        <Card.Body>48 tokens in two modes. Every text colour passes AA on its own surface.</Card.Body>
        <Card.Footer>
          <Button size="small" inverted={inverted}>
            Open tokens
          </Button>
          <Button size="small" variant="tertiary" inverted={inverted}>
            Compare modes
          </Button>
        </Card.Footer>
      </Card>
      <Card surface={inverted ? 'inverted' : 'raised'}>
        <Card.Header>
          <Heading level="h4" size="subsection">
            Date picker
          </Heading>
        </Card.Header>
        <Card.Body>In review since Tuesday. Two comments wait for an answer on the keyboard pattern.</Card.Body>
        <Card.Footer>
          <Badge size="extra-small" variant="warning" inverted={inverted}>
            In review
          </Badge>
          <Badge size="extra-small" inverted={inverted}>
            Web
          </Badge>
        </Card.Footer>
      </Card>
      <Card surface="subtle" padding="compact">
        <Card.Header>
          <Heading level="h4" size="subsection">
            Release 2.4
          </Heading>
        </Card.Header>
        <Card.Body>Publishes three changed components and drops the old spacing scale.</Card.Body>
      </Card>
    </div>
  );
}

/**
 * Two uses of one part. The first is the default size with an action, for a place that has nothing
 * in it yet; the second is small, aligned to the start and without an action, for a search that
 * found nothing. The flag goes only to the button, not to the empty states.
 */
function EmptyStates({ inverted }: { inverted: boolean }) {
  return (
    <>
      <EmptyState
        icon={Component}
        headingLevel="h4"
        title="No components yet"
        description="Describe one to the agent, or start from a spec. It appears here as soon as its first story runs."
        actions={
          <Button size="small" inverted={inverted} leadingIcon={<Icon icon={Plus} size="small" />}>
            New component
          </Button>
        }
      />
      <EmptyState
        size="small"
        align="start"
        icon={Search}
        headingLevel="h4"
        title="No token is called “lagoon”"
        description="Check the spelling, or look through the colour category."
      />
    </>
  );
}

/**
 * The two accordions are independent, so one panel can be open in each at the same time. The first
 * opens on "colour", which has to equal the value of one of its items; the second sets no default.
 */
function Accordions() {
  // The value sits on the item, while the trigger and the content inside it carry none, so an item
  // can be moved as a whole without further changes. The Elevation item is disabled and still has
  // content, which keeps its structure like that of the others. The badges are fixed text and not
  // counted from anything.
  return (
    <>
      <Accordion defaultValue="colour">
        <AccordionItem value="colour">
          <AccordionTrigger icon={Palette} badge={<Badge size="xx-small">48</Badge>}>
            Colour
          </AccordionTrigger>
          <AccordionContent>
            Raw colours stay in the palette. Components take semantic names, so a new brand changes one file.
          </AccordionContent>
        </AccordionItem>
        <AccordionItem value="type">
          <AccordionTrigger icon={Type} badge={<Badge size="xx-small">16</Badge>}>
            Typography
          </AccordionTrigger>
          <AccordionContent>Nine sizes on one scale, three families, four weights.</AccordionContent>
        </AccordionItem>
        <AccordionItem value="depth" disabled>
          <AccordionTrigger icon={Layers}>Elevation</AccordionTrigger>
          <AccordionContent>Four shadows.</AccordionContent>
        </AccordionItem>
      </Accordion>
      <Accordion size="sm">
        <AccordionItem value="naming">
          <AccordionTrigger>How are tokens named?</AccordionTrigger>
          <AccordionContent>By role first, then by state: border, border hover, border focus.</AccordionContent>
        </AccordionItem>
        <AccordionItem value="breaking">
          <AccordionTrigger>What counts as a breaking change?</AccordionTrigger>
          <AccordionContent>A removed or renamed token, and any prop that a consumer has to edit.</AccordionContent>
        </AccordionItem>
      </Accordion>
    </>
  );
}

/**
 * The second row walks down the order in which an avatar finds something to show: a picture, then
 * a name without a picture, then neither. The first avatar there has alternative text but no name,
 * so it offers no initials should the picture be missing. The last has no alternative text either,
 * since nobody is known.
 */
function Avatars({ inverted }: { inverted: boolean }) {
  return (
    <>
      <Row label="Sizes">
        {(['small', 'medium', 'large', 'extra-large'] as const).map((size) => (
          <Avatar key={size} size={size} name="Ines Carvalho" alt="Ines Carvalho" inverted={inverted} />
        ))}
      </Row>
      <Row label="Image, initials, nobody known">
        <Avatar src={portrait} alt="Jonas Lindqvist" inverted={inverted} />
        <Avatar name="Amara" alt="Amara" inverted={inverted} />
        <Avatar inverted={inverted} />
      </Row>
    </>
  );
}

/**
 * The same sentence in all four colours, so that only the colour differs between the bands. The
 * colour is also the React key, so a colour listed twice would give two bands the same key.
 */
function Bands({ inverted }: { inverted: boolean }) {
  return (
    <Row direction="column">
      {(['neutral', 'primary', 'secondary', 'accent'] as const).map((color) => (
        <Band key={color} color={color} inverted={inverted}>
          Version 3 of the guidance is out. Old links lead to it for ninety days.
        </Band>
      ))}
    </Row>
  );
}
