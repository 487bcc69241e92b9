import { storybookBaseUrl } from '../../../common/storybook-address.ts';
import { useStore } from '../../store/store.ts';
import { TokenManager } from '../../tokens/tokens.tsx';
import { platforms } from '../../workspace/platforms.ts';
import { requestWork } from '../flows/request-work.ts';

export function TokensPage({ isShown }: { isShown: boolean }) {
  const storybook = useStore(platforms, (now) => storybookBaseUrl(now.conventions));
  return <TokenManager visible={isShown} beforeWork={requestWork} storybookBaseUrl={storybook} />;
}
