import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular';
import { Logger } from '../../core/logger';
import { Rights } from '../../store/shop';

/** One task of an area. Its texts are translated already. */
export interface NavCard {
  title: string;
  name?: string;
  url?: string;
  /** Wins over `url`. */
  method?: () => unknown;
  /** Only for the owner, at the main branch. */
  leaderAndMainBranch?: boolean;
  cssClass?: string;
  hasNotification?: boolean;
  numNotifications?: number;
  notificationColor?: string;
}

/** The tasks of an area as large cards, shown while none of its records is open. */
@Component({
  selector: 'sv-nav-card-component',
  imports: [IonBadge],
  templateUrl: './nav-card-component.html',
  styleUrl: './nav-card-component.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NavCardComponent {
  /** Each group begins a row of its own. */
  readonly navigators = input.required<readonly (readonly NavCard[])[]>();
  /** A title of more letters is set in the smallest type. */
  readonly longTitle = input(12);

  private readonly router = inject(Router);
  private readonly rights = inject(Rights);
  readonly canWrite = computed(() => this.rights.may('ownerTasks'));
  protected readonly groups = computed(() =>
    this.navigators()
      .map(cards => cards.filter(card => !card.leaderAndMainBranch || this.canWrite()))
      .filter(cards => cards.length > 0),
  );

  navigate(card: NavCard): void {
    if (card.method) card.method();
    else if (card.url)
      this.router
        .navigateByUrl(card.url, { replaceUrl: true })
        .catch((error: unknown) => Logger.warn('page not opened', error));
  }

  protected badge({ numNotifications = 0 }: NavCard): string {
    return numNotifications < 100 ? String(numNotifications) : '99+';
  }
}
