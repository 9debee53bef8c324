package org.bukkit;

import java.util.Collection;
import org.bukkit.command.CommandSender;
import org.bukkit.entity.Player;
import org.bukkit.plugin.PluginManager;

public interface Server {
  Collection<? extends Player> getOnlinePlayers();

  PluginManager getPluginManager();

  boolean dispatchCommand(CommandSender sender, String commandLine);
}
