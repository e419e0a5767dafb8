#pragma once

// The numbers of the audio dialog and of its items. The resource compiler reads them too.

#define AUDIO_DIALOG 101

#define ITEM_OK 1
#define ITEM_CANCEL 2
#define ITEM_FORMAT_LABEL 1001  // its font is that of all controls that are made later
#define ITEM_FORMAT 1002
#define ITEM_LAYOUT_LABEL 1003
#define ITEM_LAYOUT 1004
#define ITEM_RATE_LABEL 1005
#define ITEM_RATE 1006
#define ITEM_RATE_UNIT 1007
#define ITEM_ADVANCED 1008
#define ITEM_FRAME 1009
#define ITEM_OPTIONS 1010
#define ITEM_DEPTH 1011
#define ITEM_LITTLE_ENDIAN 1012
#define ITEM_FLOAT 1013
#define ITEM_UNSIGNED 1014
#define ITEM_NON_INTERLEAVED 1015
#define ITEM_PLAY 1016
#define ITEM_BYPASS 1017
#define ITEM_FIRST_MADE 1018  // the texts and lists of the panel, in the order of their making
