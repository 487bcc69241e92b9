import { followPageInAddress } from '../../workspace/page.ts';
import { startStudio } from '../flows/start.ts';
import { followUpdater } from '../updates/updater-news.ts';
import { installErrorReporting } from './error-reports.ts';

// Imported first, so that the services answer while the browser still reads the screens.
installErrorReporting();
followPageInAddress();
followUpdater();
void startStudio();
