/** Where a link points. Both are empty where it doesn't say. */
export interface FigmaTarget {
  fileKey: string;
  /** With colons, as Figma's own interfaces write it; in links it has hyphens. */
  nodeId: string;
}

/** In whose code the tool server writes its examples, whatever the project's platforms. */
export const CLIENT_CODE = { clientFrameworks: 'react', clientLanguages: 'typescript,css' };

const NODE_ID = /^I?\d+[:-]\d+(;\d+[:-]\d+)*$/;

/** Fails for what is no absolute address. */
export function parseFigmaUrl(url: string): FigmaTarget {
  const { pathname, searchParams } = new URL(url);
  const segments = pathname.split('/').filter(Boolean);
  const branch = segments.indexOf('branch');
  // A branch is a file of its own.
  const fileKey = (branch >= 0 && segments[branch + 1]) || segments[1] || '';
  return { fileKey, nodeId: withColons(searchParams.get('node-id') ?? '') };
}

export function safeParseFigmaUrl(url: string | undefined): FigmaTarget {
  return url && URL.canParse(url) ? parseFigmaUrl(url) : { fileKey: '', nodeId: '' };
}

export function validateFigmaUrl(url: string | undefined): void {
  if (url && !/figma\.com\/(file|design|proto)\//.test(url)) {
    throw new Error('Invalid Figma URL. Expected a link to a Figma file, frame, or component.');
  }
}

export function validateNodeId(nodeId: string | undefined): void {
  if (nodeId !== undefined && !NODE_ID.test(nodeId)) {
    throw new Error(`Invalid Figma node id "${nodeId}". Expected an id like 12:34.`);
  }
}

/** The node that the plugin is asked for; without one it takes what is selected. */
export function targetNodeId(url: string | undefined, nodeId: string | undefined): { nodeId?: string } {
  const target = nodeId === undefined ? safeParseFigmaUrl(url).nodeId : withColons(nodeId);
  return target ? { nodeId: target } : {};
}

/** The link, turned to the given node. */
export function urlForNode(url: string, nodeId: string | undefined): string {
  if (nodeId === undefined) return url;
  const address = new URL(url);
  address.searchParams.set('node-id', nodeId.replaceAll(':', '-'));
  return address.href;
}

const withColons = (nodeId: string) => nodeId.replaceAll('-', ':');
