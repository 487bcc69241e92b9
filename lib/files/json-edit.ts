import { inLineEndsOf } from '../../common/text/line-ends.ts';
import { isRecord, isSameValue } from '../../common/values/records.ts';

/** A value in a text of JSON. */
interface Place {
  start: number;
  end: number;
  /** What an object holds; empty for any other value. */
  members: Member[];
}

interface Member {
  key: string;
  /** The blanks before the key. */
  lead: string;
  /** The key with its colon, up to the value. */
  name: string;
  place: Place;
}

/** A list of plain values with a line for each, as `JSON.stringify` lays it out. */
const OPEN_LIST = /^(.*\[)\n((?:[ \t]*[^\s{[\]].*\n)+)[ \t]*(\],?)$/gm;
const LINE_WIDTH = 80;

/** Puts lists of plain values onto one line where they fit, as the usual formatter wants it in any file but a package.json. */
export function joinShortLists(text: string): string {
  return text.replace(OPEN_LIST, (whole, start: string, values: string, end: string) => {
    const line = start + values.trim().replace(/,\n\s*/g, ', ') + end;
    return line.length <= LINE_WIDTH ? line : whole;
  });
}

/**
 * A text of JSON that holds `after` in place of `before`. What didn't change stays as it was written, with its order,
 * numbers and blanks: the file may be other people's, who read in their repository what was changed. With `isOrdered`
 * it also takes over the order of the members.
 */
export function editJson(text: string, before: unknown, after: unknown, isOrdered = false): string {
  const indentation = /\n([ \t]+)\S/.exec(text)?.[1] ?? '  ';
  const hasOpenLists = joinShortLists(text) !== text;

  const isSame = (was: unknown, wanted: unknown) =>
    isOrdered ? JSON.stringify(was) === JSON.stringify(wanted) : isSameValue(was, wanted);

  function edit(place: Place, was: unknown, wanted: unknown, lead: string): string {
    const { members, start, end } = place;
    if (isSame(was, wanted)) return text.slice(start, end);
    const [first, second] = members;
    if (!first || !isRecord(was) || !isRecord(wanted) || Object.keys(wanted).length === 0) {
      const isJoined = !hasOpenLists || /^\[.*\]$/.test(text.slice(start, end));
      return layOut(wanted, lead, isInLine([place], lead), isJoined);
    }

    const usual = first.lead.includes('\n') ? first.lead : (second?.lead ?? ' ');
    const wantsInLine = isInLine(
      members.map((member) => member.place),
      usual,
    );
    // What is new follows what it follows in the value.
    let neighbour: string | undefined;
    const added = Map.groupBy(
      Object.entries(wanted).flatMap(([key, value]) => {
        if (!Object.hasOwn(was, key)) {
          const written = `${JSON.stringify(key)}: ${layOut(value, usual, wantsInLine)}`;
          return [{ neighbour, lead: usual, written }];
        }
        neighbour = key;
        return [];
      }),
      (member) => member.neighbour,
    );
    const present = members.filter(({ key }) => Object.hasOwn(wanted, key));
    const kept = isOrdered ? inOrderOf(Object.keys(wanted), present) : present;
    const written = [
      ...(added.get(undefined) ?? []),
      ...kept.flatMap(({ key, lead, name, place }) => [
        { lead, written: name + edit(place, was[key], wanted[key], lead) },
        ...(added.get(key) ?? []),
      ]),
    ].map((member, index) => (index === 0 ? first.lead : member.lead) + member.written);
    return `{${written.join()}${text.slice(members.at(-1)?.place.end, end)}`;
  }

  /** Whether a value beside or in place of these goes into one line, as they do. */
  function isInLine(places: Place[], lead: string): boolean {
    const holders = places
      .map(({ start, end }) => text.slice(start, end))
      .filter((written) => /^\{\s*[^\s}]/.test(written));
    return !lead.includes('\n') || (holders.length > 0 && holders.every((written) => !written.includes('\n')));
  }

  function layOut(value: unknown, lead: string, isInLine: boolean, joinsLists = !hasOpenLists): string {
    if (isInLine) return inLine(value);
    const margin = `\n${lead.slice(lead.lastIndexOf('\n') + 1)}`;
    const laidOut = JSON.stringify(value, null, indentation).replaceAll('\n', margin);
    return joinsLists ? joinShortLists(laidOut) : laidOut;
  }

  const whole = placeAt(text, 0);
  const end = text.slice(whole.end);
  const edited = text.slice(0, whole.start) + edit(whole, before, after, '\n') + (end.includes('\n') ? end : '\n');
  return inLineEndsOf(text, edited);
}

/** A value lists whole numbers first, wherever the text has them: these stay, and the others share their places. */
function inOrderOf(keys: string[], members: Member[]): Member[] {
  const isNumber = (key: string) => /^(0|[1-9]\d*)$/.test(key);
  const byKey = new Map(members.map((member) => [member.key, member]));
  const others = keys.flatMap((key) => (isNumber(key) ? [] : (byKey.get(key) ?? []))).values();
  return members.map((member) => (isNumber(member.key) ? member : (others.next().value ?? member)));
}

function inLine(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(inLine).join(', ')}]`;
  if (!isRecord(value)) return JSON.stringify(value);
  const members = Object.entries(value).map(([key, member]) => `${JSON.stringify(key)}: ${inLine(member)}`);
  return members.length > 0 ? `{ ${members.join(', ')} }` : '{}';
}

/** Finds the value that begins here, in a text that is known to be JSON. */
function placeAt(text: string, from: number): Place {
  const start = endOf(BLANKS, text, from);
  const members: Member[] = [];
  const isObject = text[start] === '{';
  if (!isObject && text[start] !== '[') return { start, end: endOf(SCALAR, text, start), members };
  let at = start;
  do {
    const next = endOf(BLANKS, text, at + 1);
    if (text[next] === '}' || text[next] === ']') return { start, end: next + 1, members };
    const keyEnd = isObject ? endOf(SCALAR, text, next) : next;
    const place = placeAt(text, isObject ? text.indexOf(':', keyEnd) + 1 : next);
    if (isObject) {
      const key = JSON.parse(text.slice(next, keyEnd));
      members.push({ key, lead: text.slice(at + 1, next), name: text.slice(next, place.start), place });
    }
    at = endOf(BLANKS, text, place.end);
  } while (text[at] === ',');
  return { start, end: at + 1, members };
}

const BLANKS = /\s*/y;
const SCALAR = /"(?:[^"\\]+|\\.)*"|[^\s,[\]{}"]+/y;

function endOf(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from;
  pattern.test(text);
  return pattern.lastIndex;
}
