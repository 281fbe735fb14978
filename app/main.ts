/*
 * Starts the application's pages as soon as this module is evaluated.
 */
import { startPages } from './shell/start-pages';

startPages();
