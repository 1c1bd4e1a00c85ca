import type { DesktopNotification, Notifier, ShownNotification } from '#daemon/alerts/desktop/notifier.ts';
import type { NotifierState } from '#shared/daemon-registry/outputs/alert-delivery.ts';

/** A desktop that shows every notification, until the test says otherwise. */
export class StandInNotifier implements Notifier {
  /** Oldest first. */
  readonly shown: (DesktopNotification & { click: () => void })[] = [];
  says: ShownNotification = { outcome: 'sent', reason: null, allowed: null, shownAs: 'Drumel' };
  is: NotifierState = 'available';

  async state(): Promise<NotifierState> {
    return this.is;
  }

  async show(notification: DesktopNotification, click: () => void): Promise<ShownNotification> {
    if (this.says.outcome === 'sent') this.shown.push({ ...notification, click });
    return this.says;
  }

  stop(): void {}
}
