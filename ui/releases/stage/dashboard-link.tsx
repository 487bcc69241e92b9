/*
 * Renders a small link button to the address that `dashboardAddress` makes from the control
 * plane's URL, opened in a new tab.
 */
import { ExternalLink } from 'lucide-react';
import { dashboardAddress } from '../../account/hosted-account.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { settings } from '../../workspace/settings.ts';

/** To what only the cloud's own pages do. */
export function DashboardLink({ children }: { children: string }) {
  // Read through the store hook, so that the link follows a change of the setting.
  const controlPlaneUrl = useStore(settings, (now) => now.controlPlaneUrl);
  return (
    <Button
      variant="secondary"
      size="small"
      href={dashboardAddress(controlPlaneUrl)}
      target="_blank"
      rel="noopener noreferrer"
      trailingIcon={<Icon icon={ExternalLink} size="small" />}
    >
      {children}
    </Button>
  );
}
