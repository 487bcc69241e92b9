/*
 * Shows the account menu and, beside it, the feedback dialog. The teams, the slug of a switch
 * under way and the error text all come from the one `useTeams` call, and signing out runs through
 * that hook's `attempt`. The error is rendered twice, as a line in the menu and in an alert
 * outside it. The dialog is a sibling of the menu, so it stays mounted when the menu closes.
 */
import './account-menu.css';
import { ExternalLink, LogOut, MessageSquareText, UsersRound } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import type { Team } from '../../common/account/account.ts';
import { signOutOfCorvalen } from '../bridge/account.ts';
import { UserMenu, UserMenuItem, UserMenuProfile, UserMenuSection } from '../kit/kit.ts';
import { lazily } from '../store/lazily.tsx';
import { dashboardAddress } from './hosted-account.ts';
import { useTeams } from './menu/use-teams.ts';

/**
 * The dialog's code is imported on demand, apart from the menu's. The loader has to yield the
 * component itself, so it takes the named export out of the module.
 */
const FeedbackDialog = lazily(async () => (await import('./feedback-dialog.tsx')).FeedbackDialog);

export interface AccountMenuProps {
  name?: string | null;
  email?: string | null;
  avatar?: string | null;
  teamName?: string | null;
  controlPlaneUrl?: string | null;
  /** Names the open project, which feedback is then about. */
  projectSlug?: string | null;
  /** Called after a sign-out. */
  onAccountChanged: () => void;
}

/** The signed-in user in the studio's header. */
export function AccountMenu({
  name,
  email,
  avatar,
  teamName,
  controlPlaneUrl,
  projectSlug,
  onAccountChanged,
}: AccountMenuProps) {
  // Held here and not left to `UserMenu`, because a failed sign-out has to open the menu again.
  const [open, setOpen] = useState(false);
  const [sendsFeedback, setSendsFeedback] = useState(false);
  const { teams, switching, error, load, switchTo, attempt } = useTeams();
  const label = name || email || 'Account';

  // `load` hears of closing as well as opening. The `setOpen(true)` in `signOut` goes past it.
  const changeOpen = (next: boolean) => {
    setOpen(next);
    load(next);
  };
  // The parent hears of the sign-out only if `attempt` yields a truthy result. Otherwise the menu
  // is opened, since the visible error line is inside it.
  const signOut = async () => {
    if (await attempt(signOutOfCorvalen)) onAccountChanged();
    else setOpen(true);
  };

  // The alert element is there even without an error, so that a screen reader notices text
  // arriving in it.
  return (
    <>
      <UserMenu
        className="account-menu"
        name={label}
        avatarSrc={avatar || undefined}
        open={open}
        onOpenChange={changeOpen}
        inverted
        size="small"
        menuLabel="Account"
        // The menu lies inside the element that the tooltip belongs to.
        title={open ? undefined : email || label}
      >
        <UserMenuProfile name={label} email={email ?? ''} avatarSrc={avatar || undefined} />
        <TeamSection teams={teams} currentName={teamName} switching={switching} onChoose={switchTo} />
        {error && (
          <UserMenuSection>
            <p className="account-menu__error">{error}</p>
          </UserMenuSection>
        )}
        <UserMenuSection>
          <UserMenuItem leadingIcon={MessageSquareText} onSelect={() => setSendsFeedback(true)}>
            Send feedback
          </UserMenuItem>
          <UserMenuItem
            leadingIcon={ExternalLink}
            href={dashboardAddress(controlPlaneUrl)}
            target="_blank"
            rel="noopener noreferrer"
          >
            Open Corvalen Dashboard
          </UserMenuItem>
          <UserMenuItem leadingIcon={LogOut} onSelect={signOut}>
            Sign out
          </UserMenuItem>
        </UserMenuSection>
      </UserMenu>
      {/* A menu may hold nothing that speaks up by itself. */}
      <span className="visually-hidden" role="alert">
        {error}
      </span>
      {sendsFeedback && <FeedbackDialog projectSlug={projectSlug} onClose={() => setSendsFeedback(false)} />}
    </>
  );
}
AccountMenu.displayName = 'AccountMenu';

interface TeamSectionProps {
  teams: Team[];
  currentName: string | null | undefined;
  /** The slug of the team being switched to. */
  switching: string | null;
  onChoose: (slug: string) => void;
}

function TeamSection({ teams, currentName, switching, onChoose }: TeamSectionProps) {
  // A team without a `current` field counts as another one.
  const others = teams.filter((team) => !team.current);
  if (others.length === 0) return null;
  // The loaded list wins over the name from the props, which fills in when no team is marked as
  // current. With neither, the selected row is left out.
  const current = teams.find((team) => team.current)?.name ?? currentName;
  const choose = (event: MouseEvent<HTMLElement>, slug: string) => {
    // The menu stays open to show how the switch goes. It takes the focus from the entry, which is disabled meanwhile.
    event.stopPropagation();
    // This must come before `onChoose`: once the entry is disabled, it can no longer hold the
    // focus.
    event.currentTarget.closest<HTMLElement>('[role="menu"]')?.focus();
    onChoose(slug);
  };
  // One switch under way disables all the other teams, but only the row whose slug matches says
  // so.
  return (
    <UserMenuSection label="Team">
      {current && (
        <UserMenuItem leadingIcon={UsersRound} selected>
          {current}
        </UserMenuItem>
      )}
      {others.map(({ slug, name, roleLabel }) => (
        <UserMenuItem
          key={slug}
          leadingIcon={UsersRound}
          disabled={switching !== null}
          trailingContent={slug === switching ? <span className="account-menu__switching">Switching…</span> : roleLabel}
          onClick={(event) => choose(event, slug)}
        >
          {name}
        </UserMenuItem>
      ))}
    </UserMenuSection>
  );
}
