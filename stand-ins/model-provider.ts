import { StandInServer } from './stand-in-server.ts';

/** Answers as an AI model provider does, for the one key it knows. */
export function modelProvider(key = 'sk-stand-in'): StandInServer {
  const models = ['claude-sonnet-4-5-20250929', 'claude-haiku-4-5'].map((id) => ({ type: 'model', id }));
  return new StandInServer().on('GET', /^(?:\/v1)?\/models$/, ({ headers }) => {
    const given = headers['x-api-key'] ?? headers.authorization?.replace(/^Bearer /, '');
    if (given === key) return { body: { data: models, has_more: false } };
    return {
      status: 401,
      body: { type: 'error', error: { type: 'authentication_error', message: 'invalid x-api-key' } },
    };
  });
}
