import { useCallback, useEffect, useState } from 'react';
import { fetchModels } from '../../bridge/settings.ts';
import { useAttempt } from '../../store/attempt.ts';

/**
 * The models of the saved provider. They are asked for anew whenever `request` changes; null asks for none,
 * since the service knows no other provider than the saved one.
 */
export function useModelList(request: string | null) {
  const [ids, setIds] = useState<string[]>([]);
  const { error, isBusy: isLoading, attempt, cancel } = useAttempt();
  const reload = useCallback(() => {
    setIds([]);
    return attempt(async (signal) => {
      const { data } = await fetchModels();
      if (!signal.aborted) setIds(data.map(({ id }) => id).sort((one, other) => one.localeCompare(other)));
    });
  }, [attempt]);
  useEffect(() => {
    if (request !== null) void reload();
    return () => {
      cancel();
      setIds([]);
    };
  }, [request, reload, cancel]);
  return { ids, isLoading, error, reload };
}
