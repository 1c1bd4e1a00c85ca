/*
 * Picks the login service by platform: launchd, Task Scheduler, or systemd unless the build runs
 * from an AppImage's mount. Where none applies, the caller still gets a manager, one that carries
 * the reason, so there is no null to handle.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { InstalledBuild } from '../../install/install-manifest.ts';
import { type LaunchAgentOptions, LaunchAgentServiceManager } from './launch-agent-service-manager.ts';
import type { ServiceManager } from './service-manager.ts';
import { SystemdServiceBackend } from './systemd-service-backend.ts';
import { type SystemdUserOptions, SystemdUserServiceManager } from './systemd-user-service-manager.ts';
import { type TaskSchedulerOptions, TaskSchedulerServiceManager } from './task-scheduler-service-manager.ts';
import { UnsupportedServiceManager } from './unsupported-service-manager.ts';

export const APPIMAGE_SERVICE_REASON = `${PRODUCT_NAME} is running from an AppImage, which is not installed: a login service would point into a folder that disappears when the AppImage closes. Install the .deb (or the Arch package) for a background service; the AppImage runs the daemon while the app is open.`;

/**
 * The options of the different managers in one object, so a caller need not know which one will be
 * built.
 */
export interface ServiceManagerOptions
  extends Pick<SystemdUserOptions, 'platform' | 'env' | 'runner'>,
    LaunchAgentOptions,
    TaskSchedulerOptions {
  /**
   * Null, as for a checkout, rules out the AppImage case.
   */
  installed?: InstalledBuild | null;
  /**
   * Used on Linux in place of a new manager; the other options then do not reach it.
   */
  systemd?: SystemdUserServiceManager;
}

/** The login service of this platform and install. */
export function createServiceManager(options: ServiceManagerOptions = {}): ServiceManager {
  // These defaults serve the choice below; the managers get the options as the caller gave them.
  const { platform = process.platform, env = process.env, installed = null } = options;
  switch (platform) {
    case 'linux':
      return runsFromAppImage(env, installed)
        ? new UnsupportedServiceManager(APPIMAGE_SERVICE_REASON)
        : new SystemdServiceBackend(options.systemd ?? new SystemdUserServiceManager(options));
    case 'darwin':
      return new LaunchAgentServiceManager(options);
    case 'win32':
      return new TaskSchedulerServiceManager(options);
    default:
      return new UnsupportedServiceManager(
        `${PRODUCT_NAME} has no background service for ${platform}; the desktop app starts the daemon itself.`,
      );
  }
}

/** Whether this build lies in an AppImage's mount, which goes when the application closes. */
export function runsFromAppImage(env: NodeJS.ProcessEnv, installed: InstalledBuild | null): boolean {
  const mount = env.APPDIR?.trim();
  const manifestPath = installed?.manifestPath;
  // Programs started from an AppImage inherit both variables, so they are not enough: the build's
  // own manifest must lie in the mount as well.
  if (!env.APPIMAGE?.trim() || !mount || !manifestPath) return false;
  // The slash is put back after trimming so that "/tmp/.mount" does not match
  // "/tmp/.mount_Drumel/opt/install.json".
  return manifestPath === mount || manifestPath.startsWith(`${mount.replace(/\/+$/, '')}/`);
}
