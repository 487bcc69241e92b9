import { useEffect, useEffectEvent, useState } from 'react';
import { fetchModels } from '../../bridge/settings.ts';
import { createTurns } from '../../store/store.ts';

export interface ModelListState {
  ids: string[];
  isLoading: boolean;
  error: string | null;
}

const NOTHING: ModelListState = { ids: [], isLoading: false, error: null };

/**
 * The models of the saved provider. They are asked for anew whenever `request` changes; null asks for none,
 * since the service knows no other provider than the saved one.
 */
export function useModelList(request: string | null) {
  const [state, setState] = useState(NOTHING);
  const [turn] = useState(createTurns);
  const load = async () => {
    const isNewest = turn();
    setState({ ...NOTHING, isLoading: true });
    let answer: ModelListState;
    try {
      const { data } = await fetchModels();
      answer = { ...NOTHING, ids: data.map(({ id }) => id).sort((one, other) => one.localeCompare(other)) };
    } catch (reason) {
      answer = { ...NOTHING, error: (reason as Error).message };
    }
    if (isNewest()) setState(answer);
  };
  const begin = useEffectEvent(load);
  useEffect(() => {
    if (request !== null) void begin();
    return () => {
      turn();
      setState(NOTHING);
    };
  }, [request, turn]);
  return { ...state, reload: load };
}
