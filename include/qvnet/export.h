/* Marks what the library offers to applications; everything else stays hidden in it. */
#ifndef QVNET_EXPORT_H
#define QVNET_EXPORT_H

#define QVNET_API __attribute__((visibility("default")))

#endif
