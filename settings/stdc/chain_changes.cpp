/*
 * Applies changes to the settings chain together with what depends on them.
 */
#include "settings/stdc/chain_changes.h"

#include "settings/stdc/panel_client.h"

namespace stdc {

void SetTiming(SettingsChain& chain, const TprlRecord& tprl) {
  // The old rate must be read before the write replaces it. Without an earlier 'tprl' or a 'drat',
  // the timing alone is stored.
  const auto before = chain.Read<TprlRecord>('tprl');
  auto drat = chain.Read<DratRecord>('drat');
  chain.Write('tprl', tprl);
  if (!before || !drat) return;
  settings::FollowFrameRate(before->frameRate, tprl.frameRate, *drat);
  chain.Write('drat', *drat);
}

void ReplaceChain(Settings& settings, SettingsChain chain) {
  settings.chain = std::move(chain);
  settings.settingsChanged = true;
  if (settings.panelClient) SendToPanelClient(settings);
}

}  // namespace stdc
