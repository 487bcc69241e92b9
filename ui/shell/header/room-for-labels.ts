import { type RefObject, useLayoutEffect, useState } from 'react';

/** Whether the labels of all pages fit into the header, with the names that stand beside them in full. */
export function useRoomForLabels(tabs: RefObject<HTMLElement | null>): boolean {
  const [hasRoom, setHasRoom] = useState(true);
  useLayoutEffect(() => {
    const element = tabs.current as HTMLElement;
    const header = element.parentElement as HTMLElement;
    const measure = () => setHasRoom(foldedWidth(element) <= freeWidth(header, element));
    measure();
    const observer = new ResizeObserver(measure);
    for (const part of [header, ...header.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [tabs]);
  return hasRoom;
}

/** What the labels that are folded away would take. */
function foldedWidth(tabs: HTMLElement): number {
  const labels = [...tabs.querySelectorAll<HTMLElement>('.tabs__label')].filter((label) => label.offsetWidth === 0);
  const gap = Number.parseFloat(getComputedStyle(tabs).getPropertyValue('--tabs-gap'));
  return labels.reduce((sum, label) => sum + label.scrollWidth + gap, 0);
}

/** Between the tabs and what follows at the header's end; below zero when that sticks out. */
function freeWidth(header: HTMLElement, tabs: HTMLElement): number {
  const { paddingRight, columnGap } = getComputedStyle(header);
  const next = (tabs.nextElementSibling as HTMLElement).getBoundingClientRect();
  const end = header.getBoundingClientRect().right - Number.parseFloat(paddingRight);
  const between = next.left - tabs.getBoundingClientRect().right - Number.parseFloat(columnGap);
  return Math.round(between - (next.right - end));
}
