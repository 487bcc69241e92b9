import { stringify } from 'yaml';
import type { DesignMdFile } from './design-md.ts';
import { designMdImportPrompt } from './design-md-prompts.ts';

/** How a new design system is to look, in the designer's words. */
export interface LookBrief {
  purposes: string[];
  moods: string[];
  /** Brands or sites that the designer likes the look of. */
  references: string;
  description: string;
  designMd?: DesignMdFile | undefined;
}

export interface SystemBrief extends LookBrief {
  /** How many reference images travel beside the brief. */
  imageCount: number;
}

export function isEmptyBrief({ purposes, moods, references, description, designMd, imageCount }: SystemBrief): boolean {
  return !(purposes.length || moods.length || references.trim() || description.trim() || designMd || imageCount);
}

export function briefLines({ purposes, moods, references, description }: LookBrief): string[] {
  return [
    purposes.length > 0 && `What it is for: ${purposes.join(', ')}.`,
    moods.length > 0 && `How it should feel: ${moods.join(', ')}.`,
    references.trim() && `Brands or sites they like the look of: ${references.trim()}.`,
    description.trim() && `In their words: ${description.trim()}`,
  ].filter((line) => typeof line === 'string' && line !== '') as string[];
}

/** The brief as the designer has said it, for the conversation. */
export function briefWords({ purposes, moods, references, description, designMd }: LookBrief): string {
  const lines = [
    description.trim(),
    purposes.length > 0 && `For: ${purposes.join(', ')}`,
    moods.length > 0 && `It should feel: ${moods.join(', ')}`,
    references.trim() && `Like: ${references.trim()}`,
    designMd && `As in ${designMd.fileName}`,
  ];
  return lines.filter(Boolean).join('\n') || 'Like the pictures';
}

/** The request of a new project's first token run. */
export function newSystemPrompt(brief: SystemBrief): string {
  const { imageCount, designMd } = brief;
  const lines = briefLines(brief);
  const images =
    imageCount === 1
      ? 'They attached a reference image — treat it as the visual inspiration.'
      : `They attached ${imageCount} reference images — treat them as the visual inspiration.`;
  return [
    'This is a brand-new design system. Theme its tokens from the brief below.',
    ...(lines.length > 0 ? ['', ...lines] : []),
    ...(imageCount > 0 ? ['', images] : []),
    '',
    designMd
      ? designMdImportPrompt(designMd.text)
      : 'Do not call present_questionnaire: the brief above is what it would have asked.',
  ].join('\n');
}

/** The DESIGN.md of a new project whose designer described the look instead of bringing a file. */
export function designMdFromBrief(
  projectName: string,
  { purposes, moods, references, description }: LookBrief,
): string {
  const phrase = [
    purposes.length > 0 && `A design system for ${purposes.join(', ').toLowerCase()}`,
    moods.length > 0 && `that feels ${moods.join(', ').toLowerCase()}`,
  ]
    .filter(Boolean)
    .join(' ');
  const frontMatter = { name: projectName, ...(phrase && { description: `${phrase}.` }) };
  const overview = [
    description.trim(),
    moods.length > 0 && `Mood: ${moods.join(', ')}.`,
    purposes.length > 0 && `Built for: ${purposes.join(', ')}.`,
    references.trim() && `Inspired by: ${references.trim()}.`,
  ].filter(Boolean);
  return [
    '---',
    stringify(frontMatter).trimEnd(),
    '---',
    '',
    '## Overview',
    '',
    overview.join('\n\n') || `The ${projectName} design system.`,
    '',
  ].join('\n');
}
