import { guidance } from '../../common/contract/guidance.ts';
import { client } from './client.ts';

const readDesignMdReply = client(guidance.readDesignMd);
export const readDesignMd = async (): Promise<string | null> => (await readDesignMdReply()).text;
export const takePendingInspiration = client(guidance.takePendingInspiration);
