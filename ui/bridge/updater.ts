/*
 * Checks for and installs updates and reads the current version and the update source, without
 * shaping arguments or replies.
 */
import { updater } from '../../common/contract/updater.ts';
import { client } from './client.ts';

export const requestUpdateCheck = client(updater.requestUpdateCheck);
export const installUpdate = client(updater.installUpdate);
export const getCurrentVersion = client(updater.getCurrentVersion);
export const getUpdateSource = client(updater.getUpdateSource);
