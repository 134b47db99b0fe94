// SPDX-License-Identifier: GPL-2.0
/*
 * Kest — Out-of-Tree Linux Kernel Driver Starter (bsp-driver-dts)
 * Target kernel: Linux 5.10.120-g5269066843 (ARCH=arm64, Arago 2021.09)
 */
#include <linux/init.h>
#include <linux/module.h>

static int __init ipc_heartbeat_init(void)
{
	pr_info("ipc_heartbeat_drv: module loaded safely\n");
	return 0;
}

static void __exit ipc_heartbeat_exit(void)
{
	pr_info("ipc_heartbeat_drv: module unloaded safely\n");
}

module_init(ipc_heartbeat_init);
module_exit(ipc_heartbeat_exit);

MODULE_LICENSE("GPL");
MODULE_AUTHOR("Kest");
MODULE_DESCRIPTION("Custom Industrial Peripheral Kernel Driver for AM64x");
MODULE_VERSION("0.1.0");
