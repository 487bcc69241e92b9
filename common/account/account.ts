/** The user's account on the control plane, as it crosses the bridge. */

/** What a completed sign-in hands, once, to the screen that asked for it. */
export interface AccountSession {
  sessionToken: string;
  team: { name: string | null; slug: string | null };
  /** `avatar` is an image's address. */
  user: { name: string | null; email: string | null; avatar: string | null };
}

export interface Team {
  slug: string;
  name: string;
  /** The team that the present session belongs to. */
  current?: boolean;
  /** Shown beside the team's name. */
  roleLabel?: string;
}
