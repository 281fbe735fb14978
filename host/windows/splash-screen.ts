import type { PageServer } from '../pages/page-server';
import splashPicture from './splash.png';
import type { WebWindow } from './web-window';

const SIZE = 320;
const MAIN_SIZE = { width: 1280, height: 720 };

/**
 * The splash picture covers the main page while its window is as small as the picture. The browser can't make a
 * second window without a frame, and starting one would only make the user wait longer for the first.
 */
export const SPLASH_DECORATION = {
  head: `<style>
    #savanto-splash { display: none; }
    @media (max-width: ${SIZE + 40}px) and (max-height: ${SIZE + 40}px) {
      #savanto-splash { display: block; position: fixed; inset: 0; z-index: 2147483647;
        background: #fff url("/host/splash.png") center / contain no-repeat; }
      .started #savanto-splash { background-image: none; }
    }
  </style><link rel="icon" type="image/png" href="/host/splash.png">`,
  body: '<div id="savanto-splash" aria-hidden="true"></div>',
};

export function servePicture(server: PageServer): void {
  const picture = Buffer.from(splashPicture.slice(splashPicture.indexOf(',') + 1), 'base64');
  server.open('/host/splash.png', (_, response) => {
    response.writeHead(200, { 'content-type': 'image/png', 'cache-control': 'max-age=86400' }).end(picture);
  });
}

/** The start of the program as the user sees it: a small picture that becomes the main window. */
export class SplashScreen {
  private isShown = false;

  constructor(private readonly mainWindow: WebWindow) {}

  init(): void {
    this.show();
  }

  show(): void {
    this.isShown = true;
    this.mainWindow.center(SIZE, SIZE);
  }

  /** Gives the main window its own size. */
  finish(): void {
    if (!this.isShown) return;
    this.isShown = false;
    this.mainWindow.center(MAIN_SIZE.width, MAIN_SIZE.height);
  }
}
