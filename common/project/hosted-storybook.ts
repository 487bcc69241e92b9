/** A project's Storybook, as a site of its own on the control plane. */

export interface HostedStorybookStatus {
  published: boolean;
  /** As the control plane writes it. */
  publishedAt: string | null;
  author: string | null;
  /** Anyone with its address can see it, not only the team. */
  storybookPublic: boolean;
  viewUrl: string | null;
}

export interface StorybookPublishResult {
  publicationId: string;
  viewUrl: string;
  /** As the control plane sends it, when the publication belongs to a project that it has named or created. */
  project?: Record<string, unknown>;
}
