import { startRealProjects } from './site/real-projects/index.ts';

// A tab of the member site's. It comes before the editor starts, which looks then for the last tab that was open.
startRealProjects();
